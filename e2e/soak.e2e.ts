import { Soak } from '../soak/soak.ts';
import { test } from './fixtures.ts';
import { NO_HISTORY } from './order-steps.ts';

// The soak starts browsers of its own, and is killing them.
test.use({ officeOptions: NO_HISTORY, screenshot: 'off', serviceWorkers: 'allow' });

test('a terminal that is killed at work starts again, with nothing lost or doubled', async ({ office }) => {
  test.slow();
  await office.demo('table/folio', undefined, 'DELETE');
  await new Soak(office, '1-1').run(4);
});
