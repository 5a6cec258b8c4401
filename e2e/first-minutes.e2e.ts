/*
 * Follows an order taken while the back office can't be reached, with the demo page open beside
 * the floor to cut and mend the line. The ticket has to print during the cut, and the order has to
 * go up after it.
 */
import { expect, test } from './fixtures.ts';
import { onFloor, openFloor, seat, table } from './floor-steps.ts';
import { NO_HISTORY, press, tapItem } from './order-steps.ts';
import { expectTickets } from './print-steps.ts';
import { button } from './steps.ts';

test.use({ officeOptions: NO_HISTORY });

test('a newcomer cuts the line on the demo page: the ticket prints once, and the order goes up later', async ({
  page,
  context,
  office,
}) => {
  await openFloor(page, office, 'waiter');
  const demo = await context.newPage();
  await demo.goto('/demo');
  await button(demo, 'Cut the line to the back office').click();
  await expect(demo.getByRole('status')).toBeInViewport();

  await seat(page, '4');
  await tapItem(page, 'Chicken wings');
  await press(page, 'Save');
  await onFloor(page);
  const status = page.locator('.headbar .sync').last();
  await expect(status).toHaveAccessibleName(/Offline, 1 waiting/);
  await expectTickets(office, 'Kitchen', 'Chicken wings');

  await demo.reload();
  await button(demo, 'Mend it').click();
  // Given a minute, as the terminal has to notice the mended line and send the order first.
  await expect(status).toHaveAccessibleName('Status: Online', { timeout: 60_000 });
  await expect(table(page, '4')).toContainText('1 Running');
  // The same expectation as during the cut: sending the order up must not print it again.
  await expectTickets(office, 'Kitchen', 'Chicken wings');
});
