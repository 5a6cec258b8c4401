/*
 * Pins down the addresses derived from the global host names and the build kind. Each case writes
 * `ENV` onto `globalThis` just before it reads an address, which works because every address is a
 * getter.
 */
import { AppEnvironment } from './app-environment.ts';

type Endpoint = keyof typeof AppEnvironment.urls;

describe('AppEnvironment', () => {
  beforeEach(() => {
    Object.assign(globalThis, {
      zqHostName: 'https://pos.test',
      socketHostName: 'https://http.test',
      socketPorts: {},
    });
  });

  // Without `ENV` the development address applies. The socket row passes even for "nonsense",
  // since socket addresses don't depend on the build kind.
  it.each<[string | undefined, Endpoint, string]>([
    [undefined, 'apiUrl', '/api/index.php/'],
    ['production', 'apiUrl', 'https://pos.test/v53/sl/service/index.php/'],
    ['staging', 'pingUrl', 'https://pos.test/v53/static/torv/'],
    ['staging', 'imageBucket', 'https://pos.test/logo/local/'],
    ['production', 'printingUrl', 'http://pos.test/app2/printing.html'],
    ['nonsense', 'morvelNotificationSocket', 'wss://http.test:8993'],
  ])('in a %s build %s is %s', (ENV, endpoint, address) => {
    Object.assign(globalThis, { ENV });
    expect(AppEnvironment.urls[endpoint]).toBe(address);
  });

  it('refuses an unknown build kind', () => {
    Object.assign(globalThis, { ENV: 'nonsense' });
    expect(() => AppEnvironment.urls.ReportViewerUrl).toThrow('Unknown environment');
  });
});
