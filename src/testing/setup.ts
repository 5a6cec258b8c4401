import { takeStrayRejections } from '../core/app-error-handler.ts';
import { loadOwnCaptions } from '../core/texts/text.ts';
import { StorageService } from '../core/records/storage.service.ts';
import { backOfficeUrl, demo, findBackOffice } from './back-office.ts';
import { emptyDatabases } from './empty-databases.ts';

// Zone.js takes each failed round of `expect.poll` for an unhandled rejection; the last one fails its test anyway.
takeStrayRejections((reason) => {
  const ofPolling = reason instanceof Error && /^AssertionError|expect\(/.test(String(reason));
  if (!ofPolling) console.error(reason);
});

let socketPorts: Record<string, number>;

beforeAll(async () => {
  await loadOwnCaptions();
  await findBackOffice();
  socketPorts = await demo('sockets');
  await demo('reset', {});
  await emptyDatabases();
});

// Every test starts on a new desktop terminal that is pointed at the demo back office.
beforeEach(() => {
  Object.assign(globalThis, {
    ENV: 'production',
    zqHostName: backOfficeUrl,
    socketHostName: 'http://localhost',
    socketPorts,
    v: 'v53',
    PLATFORM: 'electron',
  });
  localStorage.clear();
  new StorageService().empty();
  // A notice outlives the test that raised it, and its button would be taken for the next one's.
  for (const toast of document.querySelectorAll('ion-toast')) toast.remove();
});
