import { expect as quickExpect } from '@playwright/test';

/** For a machine that is busy with other terminals. */
export const PATIENCE_MS = 30_000;
export const expect = quickExpect.configure({ timeout: PATIENCE_MS });
