import type { Page } from '@playwright/test';

const REGISTRATIONS = { hub: '"reg_outlet"', relay: '"veltra_reg_outlet"' };

/** Ends when the terminal has registered there. To be asked before it connects. */
export const registeredAt = (page: Page, server: keyof typeof REGISTRATIONS): Promise<void> =>
  new Promise((resolve) =>
    page.on('websocket', (socket) =>
      socket.on('framesent', ({ payload }) => payload.includes(REGISTRATIONS[server]) && resolve()),
    ),
  );
