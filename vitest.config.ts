import { defineConfig } from 'vitest/config';

// Plain TypeScript, run in Node; the `.spec.ts` files run in a browser, through `ng test`.
export default defineConfig({
  test: {
    globals: true,
    include: ['{back-office,relay,scripts,src}/**/*.test.ts'],
    testTimeout: 60_000,
    // On a busy machine, starting the demo back office or another process takes a while.
    hookTimeout: 120_000,
  },
});
