import { defineConfig } from 'vitest/config';

// Plain TypeScript, run in Node; the `.spec.ts` files run in a browser, through `ng test`.
export default defineConfig({
  test: {
    globals: true,
    include: ['{back-office,relay,src}/**/*.test.ts'],
    testTimeout: 20_000,
    hookTimeout: 20_000,
  },
});
