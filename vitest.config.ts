import { defineConfig } from 'vitest/config';

// Plain TypeScript, run in Node; the `.spec.ts` files run in a browser, through `ng test`.
export default defineConfig({
  test: {
    globals: true,
    include: ['{back-office,relay,scripts,src}/**/*.test.ts'],
    testTimeout: 20_000,
    // On a busy machine, the demo back office takes a while to start.
    hookTimeout: 60_000,
  },
});
