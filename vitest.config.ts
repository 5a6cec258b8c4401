import { defineConfig } from 'vitest/config';

// Plain TypeScript, run in Node; the `.spec.ts` files run in a browser, through `ng test`.
export default defineConfig({
  test: {
    globals: true,
    include: ['{back-office,relay,scripts,src}/**/*.test.ts'],
    expect: { poll: { timeout: 15_000 } },
    // This ends a test that hangs, not one on a busy machine, where some take minutes.
    testTimeout: 600_000,
    hookTimeout: 600_000,
  },
});
