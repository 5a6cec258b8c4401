import { defineConfig, devices } from '@playwright/test';
import { findChromium } from './scripts/chromium.js';

export default defineConfig({
  testDir: 'e2e',
  testMatch: '*.e2e.ts',
  outputDir: 'dist/e2e',
  fullyParallel: true,
  workers: Number(process.env['STORY_WORKERS']) || undefined,
  reporter: 'list',
  // A story that passes only when it is tried again is listed as flaky.
  retries: process.env['CI'] ? 2 : 0,
  // Each step gives up by itself. This ends a story that goes round in circles, not one on a busy machine.
  timeout: 180_000,
  expect: { timeout: 10_000 },
  use: {
    launchOptions: { executablePath: findChromium() },
    // Storing a whole build takes longer than most stories.
    serviceWorkers: 'block',
    actionTimeout: 10_000,
    screenshot: 'only-on-failure',
  },
  projects: [
    { name: 'desk', use: { viewport: { width: 1280, height: 800 }, hasTouch: true } },
    // Stories that a phone lays out differently carry the tag @phone.
    { name: 'phone', grep: /@phone/, use: { ...devices['Pixel 7'], viewport: { width: 390, height: 844 } } },
  ],
});
