/*
 * Follows the login from the start page to the first page: by password, PIN, card or link, and
 * past shift, terminal, terms and forced update. The tests change the demo back office through its
 * tables or plant faults in it, then check what the page says and what the device has stored.
 * Leaving a session keeps the rest of the storage, so a later login on the same device finds what
 * the first one left behind. Where a step fails, the same page has to allow another try.
 */
import type { Page } from '@playwright/test';
import { expect, test } from './fixtures.ts';
import { NO_HISTORY } from './order-steps.ts';
import {
  button,
  dismissAlert,
  expectFirstPage,
  field,
  fillLogin,
  keptOffline,
  signIn,
  stored,
  submitLogin,
} from './steps.ts';

/** The next user finds the device as a logout leaves it. */
async function leave(page: Page): Promise<void> {
  // Only this flag changes, and as text, since localStorage holds strings. Everything else stays
  // on the device, which lets the tests go on with a PIN or a card.
  await page.evaluate(() => localStorage.setItem('islogin', 'false'));
  await page.reload();
}

async function tapPin(page: Page, keys: string): Promise<void> {
  // Each character is the name of a button, so '12C40' presses 1, 2, C, 4 and 0 in turn.
  for (const key of keys) await button(page, key).click();
}

/** Nobody types as fast as a story: this leaves the page the moment in which it fetches the code ahead. */
async function typeLogin(page: Page, user: string): Promise<void> {
  const replies: Promise<unknown>[] = [];
  // The listener has to be in place before the form is filled, or scripts requested early would
  // not be waited for.
  page.on('request', (request) => {
    // A request that fails resolves to undefined instead of rejecting, so it counts as finished
    // and cannot break the Promise.all below.
    if (request.resourceType() === 'script')
      replies.push(
        request
          .response()
          .then((reply) => reply?.finished())
          .catch(() => undefined),
      );
  });
  await fillLogin(page, user);
  // No list has this length, so the first round never counts as rest. With 3 scripts the first
  // round turns -1 into 3 and answers false; the next one finds 3 again and answers true. A fourth
  // script in between costs one more round.
  let awaited = -1;
  const atRest = async () => {
    await Promise.all(replies);
    const before = awaited;
    awaited = replies.length;
    return awaited === before;
  };
  // The pause between two rounds gives the page time to ask for further scripts after the last
  // ones have arrived.
  await expect.poll(atRest, { intervals: [250] }).toBe(true);
}

test('the start page says whether the back office is there', async ({ page, office }) => {
  // The clock is replaced before the page loads, so that the timers of the page obey fastForward
  // below.
  await page.clock.install();
  await typeLogin(page, 'waiter');
  const state = page.locator('page-login').getByRole('status');
  await expect(page.getByRole('heading', { name: 'Login' })).toBeVisible();
  await expect(state).toHaveText('Online');

  await office.stop();
  // Half a minute of page time passes at once, in which the page has to notice the change by
  // itself.
  await page.clock.fastForward(30_000);
  await expect(state).toHaveText('Offline');
  // Losing the back office changes the status only; an alert comes first when somebody tries to
  // sign in.
  await expect(page.getByRole('dialog').or(page.getByRole('alertdialog'))).toHaveCount(0);
  await button(page, 'Sign In').click();
  await dismissAlert(page, 'You are not connected to Internet.');

  await office.start();
  await page.clock.fastForward(30_000);
  await expect(state).toHaveText('Online');
  await signIn(page, 'waiter');
});

test('a low screen hides no part of the login card', async ({ page }) => {
  const card = page.locator('page-login main');
  // One screen is wide and low, the other narrow and low; in both the card could be cut off at the
  // top or the bottom.
  for (const [width, height] of [
    [844, 390],
    [390, 420],
  ]) {
    await page.setViewportSize({ width, height });
    await page.goto('/');
    await expect(card.getByRole('status')).toHaveText('Online');
    const boxes = await Promise.all(
      [card, card.locator('.badge'), card.getByRole('status')].map((part) => part.boundingBox()),
    );
    // boundingBox gives null for a part that is not visible, and the test then fails on reading
    // it. The badge must start below the upper edge of the screen, and the card must reach further
    // down than the status, its lowest part measured here.
    const [whole, first, last] = boxes.map((box) => box!);
    expect(first.y).toBeGreaterThan(0);
    expect(whole.y + whole.height).toBeGreaterThan(last.y + last.height);
  }
});

test('a waiter mistypes, then lands without another tap, and everything is stored @phone', async ({
  page,
}) => {
  await submitLogin(page, 'waiter', '');
  await expect(page.getByText('Please enter password.')).toBeVisible();
  await dismissAlert(page, 'Please enter all the details.');
  await expect(field(page, 'Password')).toBeFocused();
  // Four characters are one too few for the range of 5 to 16. The form says so beside the field,
  // without an alert.
  await submitLogin(page, 'wren');
  await expect(page.getByText('Username must be from 5 to 16 characters.')).toBeVisible();
  await expect(field(page, 'User Name')).toBeFocused();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);

  await submitLogin(page, 'waiter', 'not-my-password');
  await dismissAlert(page, 'Invalid credentials, Try again');
  // A refused login empties the password alone, so only that has to be typed again.
  await expect(field(page, 'Password')).toHaveValue('');
  await expect(field(page, 'Password')).toBeFocused();
  await expect(field(page, 'User Name')).toHaveValue('waiter');
  await expect(field(page, 'Restaurant code')).toHaveValue('10001');

  // What the device holds at the very moment at which the first page appears.
  await fillLogin(page, 'waiter');
  // Left unawaited on purpose: the watcher has to be running before the click below, and its
  // promise is awaited once the first page stands.
  const atLanding = page.evaluate(async () => {
    // Matches the first page that is neither the login nor the choice of outlet and terminal,
    // whichever page that is.
    const landing = 'ion-nav > :not(page-login, page-terminal-outlet)';
    await new Promise((resolve) => {
      const watch = new MutationObserver(
        () => document.querySelector(landing) && resolve(watch.disconnect()),
      );
      watch.observe(document.body, { childList: true, subtree: true });
    });
    // Read before anything else is awaited, so that keys written after the landing are less likely
    // to slip in.
    const keys = Object.keys(localStorage);
    const done = <T>(request: IDBRequest<T>) =>
      new Promise<T>((resolve) => (request.onsuccess = () => resolve(request.result)));
    // The database is looked up by a part of its name, and its first object store is the one that
    // is read.
    const name = (await indexedDB.databases()).find((database) => /config/i.test(database.name ?? ''))?.name;
    const database = await done(indexedDB.open(name ?? ''));
    const [store] = database.objectStoreNames;
    const configuration = await done(database.transaction(store).objectStore(store).getAll());
    // The entries hold their content as blobs, which have to be read as text before they can be
    // searched. An entry without one adds an empty piece to the joined text.
    const texts = (configuration as { bulk?: Blob }[]).map(async ({ bulk }) => bulk?.text());
    return { keys, configuration: (await Promise.all(texts)).join() };
  });
  // Two clicks in quick succession must still end on the first page.
  await button(page, 'Sign In').dblclick();
  await expectFirstPage(page);

  const { keys, configuration } = await atLanding;
  const settings = [
    'userSetting',
    'companySetting',
    'currencySetting',
    'selectedTerminal',
    'activeOrderType',
  ];
  const labels = ['langdata', 'navigation', 'shiftdetail', 'changepassword', 'orderLanguage'];
  const maps = ['APP_outlet', 'APP_terminal', 'APP_discount', 'APP_paymenttype', 'APP_taxgroupdetail'];
  expect(keys).toEqual(expect.arrayContaining([...settings, ...labels, ...maps]));
  expect(configuration).toContain('OPENPRICE');
  expect(await stored(page, 'selectedTerminal')).toMatchObject({ terminal_name: 'Floor tablet' });
});

for (const [menu, officeOptions] of [
  ['the demo menu', []],
  ['10,000 products', ['--products', '10000']],
] as const) {
  test.describe(() => {
    // The list goes in as the value of Playwright's pair of value and options. It is spread into a
    // new array because the table above is readonly.
    test.use({ officeOptions: [[...officeOptions], { scope: 'test' }] });

    test(`with ${menu} the first page stands, also at a second login`, async ({ page }) => {
      await signIn(page, 'waiter');
      await leave(page);
      // The second login meets a device that already holds the whole menu from the first.
      await signIn(page, 'waiter');
    });
  });
}

test('after one login a PIN or a card is enough, until three PINs were wrong', async ({ page, office }) => {
  await office.demo('table/company', { set: { enableSwipeCard: '1' } });
  await signIn(page, 'waiter');
  await leave(page);
  // C drops everything typed so far: 1 and 2 go, 4 and 0 stay, hence 2 of 4 digits. The keyboard
  // then adds 04, which completes 4004.
  await tapPin(page, '12C40');
  await expect(page.getByRole('img', { name: '2 of 4 digits' })).toBeVisible();
  await page.keyboard.type('04');
  await expectFirstPage(page);

  await leave(page);
  await button(page, 'Sign in by card').click();
  // The newline acts as the Enter with which a card reader ends its number.
  await page.keyboard.type('999\n');
  await dismissAlert(page, 'Invalid credentials, Try again');
  await page.keyboard.type('6011004004\n');
  await expectFirstPage(page);

  await leave(page);
  // The third wrong PIN brings another message than the first two, and the loop expects the
  // messages in just this order.
  for (const message of ['Invalid credentials', 'Invalid credentials', 'wrong PIN login too many times']) {
    await tapPin(page, '1357');
    await dismissAlert(page, message);
  }
  await page.reload();
  await expect(field(page, 'User Name')).toBeVisible();
  // The lock on PINs has to outlast the reload, and neither the PIN pad nor the way back to it may
  // be offered.
  await expect(page.getByRole('group', { name: 'PIN' }).or(button(page, 'Sign in by PIN'))).toHaveCount(0);
  await signIn(page, 'waiter');
  // A login by password sets the count back, so three new attempts are free.
  expect(await stored(page, 'wrongPinAttempt')).toBe('0');
});

test('a cashier starts one shift, also when the next step fails @phone', async ({ page, office }) => {
  // The fault hits the step after the shift, so the shift is already open when the error appears.
  // That is why the button then reads Continue and not Start new shift.
  await office.demo('faults', { path: 'frontservice/getTerminalandOutlets', kind: 'http' });
  await submitLogin(page, 'cashier');
  // The dinar's rates are 2 and 5.
  await field(page, 'BD').pressSequentially('1x0');
  await button(page, 'Start new shift').click();
  await dismissAlert(page, 'Please try again');
  await button(page, 'Continue').click();
  await expectFirstPage(page);

  const { userunkid } = await stored<{ userunkid: string }>(page, 'userSetting');
  // The letter in 1x0 is dropped, which leaves 10 dinars, and 10 / 2 * 5 gives 25 in the base
  // currency. An array given to toMatchObject must also agree in length, so a second open shift
  // would fail here.
  expect(await office.demo(`table/shift?userunkid=${userunkid}&closed_time=`)).toMatchObject([
    { movements: [{ baseamount: 0 }, { currencyamount: 10, baseamount: 25 }] },
  ]);
  expect(await stored(page, 'shiftData')).toHaveProperty('startdbtime');

  await leave(page);
  await tapPin(page, '3003');
  // The next login finds the running shift with its opening amount, written with three decimals.
  await expect(field(page, 'BD')).toHaveValue('10.000');
  await button(page, 'Continue').click();
  await expectFirstPage(page);
});

test('a refused shift says why, and one whose answer was lost goes on', async ({ page, office }) => {
  const path = 'shiftmanagement/startShift';
  // With the comma as decimal sign, 150,50 has to reach the shift table as 150.5.
  await office.demo('table/company', { set: { decimalSymbol: ',' } });
  await office.demo('faults', { path, kind: 'reply', reply: { status: 'error', message: 'No drawer.' } });
  await submitLogin(page, 'cashier');
  await field(page, 'BD').pressSequentially('150,50');
  await button(page, 'Start new shift').click();
  await dismissAlert(page, 'No drawer.');

  // The shift is opened although its answer gets lost. The second press therefore meets a shift
  // that already runs, and the single entry below shows that no other one was made.
  await office.demo('faults', { path, kind: 'lose-reply', times: 20 });
  await button(page, 'Start new shift').click();
  await dismissAlert(page, 'Please try again');
  await button(page, 'Start new shift').click();
  await expectFirstPage(page);

  const { userunkid } = await stored<{ userunkid: string }>(page, 'userSetting');
  expect(await office.demo(`table/shift?userunkid=${userunkid}&closed_time=`)).toMatchObject([
    { movements: [{ baseamount: 0 }, { currencyamount: 150.5 }] },
  ]);
});

test('a manager chooses outlet and terminal, and finds them chosen the next time', async ({ page }) => {
  await submitLogin(page, 'manager');
  await button(page, 'Get me in').click();
  await expect(page.getByText('Please select Outlet')).toBeVisible();
  await button(page, 'Back To Login').click();
  await signIn(page, 'manager', { outlet: 'Garden Bar', terminal: 'Bar handheld' });

  await leave(page);
  await tapPin(page, '2002');
  // The choice made at the first login comes back after a login by PIN.
  await expect(button(page, 'Terminal Bar handheld')).toBeVisible();
  await button(page, 'Outlet Garden Bar').click();
  // The list offers only the other outlet, not the one already chosen.
  await expect(page.getByRole('option')).toHaveText(['Brindlecove Kitchen']);
  await page.getByRole('option').click();
  await button(page, 'Get me in').click();
  // A change of outlet drops the chosen terminal, so going on without a new choice is refused.
  await expect(page.getByText('Please select Terminal')).toBeVisible();
});

test('in peripheral mode the device is named once', async ({ page, office }) => {
  await office.demo('table/company', { set: { peripheralenable: '1' } });
  await submitLogin(page, 'waiter');
  // This name is taken already, so saving it is refused and the next attempt has to start from the
  // button again.
  await field(page, 'Terminal name').fill('Front till');
  await button(page, 'Save').click();
  await expect(page.getByText('Record already exists')).toBeVisible();
  await button(page, 'Get me in').click();
  // The palm tree is left out on saving: the device ends up with the plain name Terrace.
  await field(page, 'Terminal name').fill('Terrace🌴');
  await button(page, 'Save').click();
  await expectFirstPage(page);

  await leave(page);
  await tapPin(page, '4004');
  await expectFirstPage(page);
  // The PIN login went straight to the first page, so the name was not asked for again.
  expect(await stored(page, 'selectedTerminal')).toMatchObject({ terminal_name: 'Terrace' });
});

test('a sign-in link works once, and the web back office hands its user back', async ({ page, office }) => {
  const link = { as: 'token', do: 'link', user: 'waiter', from: 'support' };
  const { id } = await office.demo<{ id: string }>('play', link);
  const open = async (key: string) => {
    // The addresses differ only in their hash, which alone would not load the page anew.
    await page.goto('about:blank');
    await page.goto(`/#/login/${key}`);
  };
  await open(id);
  await expectFirstPage(page);
  expect(page.url()).not.toContain('login');
  expect(await stored(page, 'snsusername')).toBe('support');

  // This key carries no user of its own; the one who signed in by the link before comes back.
  await open('switchToFront');
  await expectFirstPage(page);

  // The same id as at the start, now used up, so it ends like a wrong password.
  await open(id);
  await dismissAlert(page, 'Invalid credentials, Try again');
});

test('the terms are accepted before anybody works', async ({ page, office }) => {
  await office.demo('table/company', { set: { isagreetermscondition: 0 } });
  await submitLogin(page, 'waiter');
  await button(page, 'Close').last().click();
  // Nothing is typed again after the terms were closed: the form must still hold the user and the
  // password.
  await button(page, 'Sign In').click();
  await page.getByRole('checkbox', { name: /accept the agreement/ }).click();
  await button(page, 'Continue').click();
  await expectFirstPage(page);
});

test('whoever may not work here is told why', async ({ page, office }) => {
  // Changes one user in the demo table, found by name, before that user tries to log in.
  const change = (username: string, set: object) => office.demo('table/user', { where: { username }, set });
  await change('waiter', { operationbyshift: '1' });
  await submitLogin(page, 'waiter');
  await dismissAlert(page, "You don't have permission to start your Shift");

  await change('counter', { outlets: [] });
  await submitLogin(page, 'counter');
  await dismissAlert(page, "You don't have privileges to access this page!");

  await change('manager', { limitcross: 'YES' });
  await tapPin(page, '2002');
  await dismissAlert(page, 'This is disabled by admin');
  // The refused PIN leads back to the form with the user name.
  await expect(field(page, 'User Name')).toBeVisible();
});

test.describe('in the browser build', () => {
  test.use({ platform: 'web' });

  test('a user without front office goes to the web back office, whose hand-over asks nothing', async ({
    page,
    office,
  }) => {
    await office.demo('table/user', { where: { username: 'waiter' }, set: { frontAccess: '0' } });
    await submitLogin(page, 'waiter');
    await expect(page).toHaveURL(/web-back-office/);

    // The ids are looked up by name, because the link below has to carry them.
    const [{ outletunkid: outlet }] = await office.demo<{ outletunkid: string }[]>(
      'table/outlet?outlet_name=Central Store',
    );
    const [{ terminalunkid: terminal }] = await office.demo<{ terminalunkid: string }[]>(
      'table/terminal?terminal_name=Loading bay',
    );
    // With outlet and terminal in the link, the manager reaches the first page without the choice
    // that a login by form asks for.
    const link = { as: 'token', do: 'link', user: 'manager', module: 'inventory', outlet, terminal };
    await page.goto(`/#/login/${(await office.demo<{ id: string }>('play', link)).id}`);
    await expectFirstPage(page);
    expect(await stored(page, 'selectedTerminal')).toMatchObject({ terminal_name: 'Loading bay' });
  });
});

/**
 * Each row names who logs in, a part of the request at which the back office dies, and the message
 * that must follow.
 */
const STEPS = [
  ['waiter', 'authentication/login_access', 'Something is wrong'],
  ['waiter', 'authentication/getprivilege', 'Something is wrong'],
  ['waiter', 'languageservice/getlanglabels1', 'Please try again'],
  ['cashier', 'currency/currencylist', 'Some error occured.'],
  ['waiter', 'frontservice/getTerminalandOutlets', 'Please try again'],
  ['waiter', 'frontservice/getFrontData', 'Please try again'],
];

test.describe(() => {
  test.use({ officeOptions: NO_HISTORY, serviceWorkers: 'allow' });

  test('a back office that dies at any step leaves a login that can be tried again', async ({
    page,
    office,
  }) => {
    // The scripts are fetched before the first stop, so that a step fails for its own request and
    // not for missing code.
    await typeLogin(page, 'waiter');
    await keptOffline(page);
    for (const [user, path, message] of STEPS) {
      await test.step(path, async () => {
        // The long delay keeps the request open, so the stop below hits it halfway and not after
        // its answer.
        await office.demo('faults', { path, kind: 'delay', ms: 30_000 });
        // The wait begins before the form is sent, or a quick request could be missed. Address and
        // body are both searched, since the path may stand in either.
        const asked = page.waitForRequest((request) =>
          `${request.url()}${request.postData()}`.includes(path),
        );
        await submitLogin(page, user);
        await asked;
        await office.stop();
        await dismissAlert(page, message);
        await office.start();
      });
    }
    await signIn(page, 'waiter');
  });
});

/** The least that a desktop shell does: an installed build is no served one, and has to be updated by hand. */
function playDesktopShell(): void {
  // Holds one listener for each channel; a later one on the same channel takes the place of the
  // earlier.
  const listeners = new Map<string, (reply: object) => void>();
  const info = { username: 'Till', os: 'Linux', version: '1', mac: '02-00-00', appversion: '1.0.0' };
  const desktopShell = {
    // The timeout lets send return first, so a listener added right after it still gets the reply.
    // Without a listener the reply is dropped.
    send: (channel: string) => setTimeout(() => listeners.get(`${channel}-reply`)?.(info)),
    on: (channel: string, listener: (reply: object) => void) => {
      listeners.set(channel, listener);
      return () => listeners.delete(channel);
    },
  };
  Object.assign(globalThis, { desktopShell });
}

test('a forced update leaves nobody outside once it is withdrawn', async ({ page, office }) => {
  const force = (version: string) =>
    office.demo('table/company', { set: { update: { version, force: true } } });
  const alerts = page.getByRole('alertdialog');
  // Playwright passes the function to the page as source and runs it before the page's own scripts
  // at every load. It must therefore use nothing from the module around it.
  await page.addInitScript(playDesktopShell);
  // The shell reports 1.0.0, so 99.0.0 forces an update, while 0.0.1 further down is already
  // surpassed and forces none.
  await force('99.0.0');
  await signIn(page, 'waiter');
  await expect(button(alerts, 'Update')).toBeVisible();
  await page.reload();
  await expect(button(alerts, 'Update')).toBeVisible();
  // Real time passes here, so that a second alert on top of the first would have shown itself.
  await page.waitForTimeout(3000);
  await expect(alerts).toHaveCount(1);

  await leave(page);
  await expect(button(alerts, 'Update')).toBeVisible();
  await force('0.0.1');
  await page.reload();
  await expect(page.locator('page-login')).toBeVisible();
  await expect(alerts).toHaveCount(0);
  await signIn(page, 'waiter');
});
