import { expect as quickExpect, type Locator } from '@playwright/test';

/** For a machine that is busy with other terminals, and for neighbours that answer late, one request after the other. */
export const PATIENCE_MS = 120_000;
export const expect = quickExpect.configure({ timeout: PATIENCE_MS });

/** Of what may also stay away. */
export const hasCome = (shown: Locator, timeout = 5000): Promise<boolean> =>
  shown.waitFor({ timeout }).then(
    () => true,
    () => false,
  );
