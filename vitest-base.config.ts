import { defineConfig } from 'vitest/config';
import { startBackOffice } from './scripts/back-office.js';

const offices = new Map<string, ReturnType<typeof startBackOffice>>();

async function backOfficeOfPage({
  sessionId,
  page,
}: {
  sessionId: string;
  page?: { url(): string };
}): Promise<string> {
  const office =
    offices.get(sessionId) ?? startBackOffice('--origin', URL.parse(page?.url() ?? '')?.origin ?? '');
  offices.set(sessionId, office);
  return (await office).url;
}

// The tests in the browser (`ng test`). Each worker's page has a demo back office of its own.
export default defineConfig({
  plugins: [
    {
      // The builder finds a bundled web worker only by its bare name, without the query that Vite appends.
      name: 'bundled-workers',
      configureServer({ middlewares }) {
        middlewares.use((request, _response, next) => {
          request.url = request.url?.replace(/^(\/worker-\w+\.js)\?.*/, '$1');
          next();
        });
      },
    },
    {
      name: 'back-offices',
      async closeBundle() {
        for (const office of offices.values()) await (await office).stop();
      },
    },
  ],
  test: {
    maxWorkers: 4,
    testTimeout: 60_000,
    hookTimeout: 60_000,
    expect: { poll: { timeout: 10_000, interval: 10 } },
    browser: { screenshotFailures: false, commands: { backOfficeOfPage } },
  },
});
