import { expect as quickExpect } from '@playwright/test';

/** For steps: they are also taken where many others share the machine, and something else may come up before each. */
export const expect = quickExpect.configure({ timeout: 30_000 });
