import type { Locator, Page } from '@playwright/test';
import type { BackOffice } from './back-office.ts';
import { expect } from './expect.ts';
import { answer, dialogsClosed } from './order-steps.ts';
import { button, logOut, signIn } from './steps.ts';
import { openFromMenu } from './summary-steps.ts';

export const SERVER_AWAY = "The terminal that prints for this outlet can't be reached";

/** The notice of the orders that have not printed. For a moment, the one that it replaces is still there. */
export const notPrinted = (page: Page): Locator =>
  page.locator('ion-toast').filter({ hasText: 'Not printed' }).last();

/** A new device becomes a terminal with all printers of the house, which has peripherals from now on. */
export async function openTill(
  till: Page,
  office: BackOffice,
  user: string,
  terminal_name: string,
): Promise<void> {
  await office.demo('peripherals', {});
  await signIn(till, user, { outlet: 'Kitchen', newTerminal: terminal_name });
  const [{ devicelist }] = await office.demo<{ devicelist: object[] }[]>(
    'table/terminal?terminal_name=Front till',
  );
  await office.demo('table/terminal', { where: { terminal_name }, set: { devicelist } });
  await logOut(till);
  await signIn(till, user, { outlet: 'Kitchen' });
}

/** The terminal prints for the outlet from now on, and all who are signed in there print through it. */
export async function printForAll(till: Page, terminal: string): Promise<void> {
  await openFromMenu(till, 'Peripheral Settings');
  await button(till, 'Cloud Print Settings').click();
  const outlet = till.getByRole('row', { name: /Kitchen/ });
  await button(outlet, 'Configure').click();
  await answer(till, 'Yes');
  await dialogsClosed(till);
  await expect(outlet).toContainText(terminal);
}

/** The application stands still, as on a device that sleeps. Gives what wakes it up. */
export async function putToSleep(page: Page): Promise<() => Promise<void>> {
  const session = await page.context().newCDPSession(page);
  await session.send('Debugger.enable');
  const asleep = new Promise((resolve) => session.once('Debugger.paused', resolve));
  // Answered when it wakes up.
  page.evaluate('debugger').catch(() => undefined);
  await asleep;
  return () => session.detach();
}
