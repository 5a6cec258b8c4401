import { defineConfig } from 'vitest/config';

// The tests in the browser (`ng test`). One page after the other: they share one demo back office.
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
  ],
  test: {
    fileParallelism: false,
    globalSetup: 'scripts/back-office-setup.js',
    testTimeout: 20_000,
    hookTimeout: 20_000,
    expect: { poll: { timeout: 5000, interval: 10 } },
    browser: { screenshotFailures: false },
  },
});
