/*
 * Visits the pages of the application in many window sizes and gathers what can't be read or
 * breaks an accessibility rule. One set of tests spoils names and amounts in the back office,
 * signs a manager in and lets walk follow the roads of an outlet, where captions left in English
 * count as faults too. The other opens each page of ON_THE_WAY by its own function, with names and
 * amounts as they are. Both hand the page to look, which gives its faults as texts, and a test
 * passes when there are none.
 */
import AxeBuilder from '@axe-core/playwright';
import type { Page } from '@playwright/test';
import { englishPack } from '../back-office/texts/packs.ts';
import type { PageName } from '../src/shell/pages.ts';
import type { BackOffice } from './back-office.ts';
import { swipeToEnds } from './finger.ts';
import { expect, type OpenBrowser, test } from './fixtures.ts';
import { play } from './online-steps.ts';
import { BAR, KITCHEN, press, type Road, STORE } from './page-roads.ts';
import { fallBehind } from './shift-steps.ts';
import { button, expectFirstPage, field, setFirstPage, signIn, submitLogin } from './steps.ts';

const RULES = ['wcag2a', 'wcag2aa', 'wcag21a', 'wcag21aa', 'wcag22aa'];
/** A tile's stock is told by its description. */
const BESIDE_THE_NAME = 'label-content-name-mismatch';
/** Some of them also for somebody who can't see the page, and on some phones each list is swiped to its end. */
const SIZES = [
  [768, 1024],
  [360, 740],
  [390, 664],
  [640, 400],
  [667, 375],
  [1024, 768],
  [390, 844, 'heard'],
  [360, 640, 'swiped'],
  [568, 320, 'swiped'],
  [844, 390, 'swiped'],
  [1280, 800, 'heard'],
] as const;

/** What somebody might type as a name. It would throw where it is taken for markup. */
const HOSTILE = ` <img src="data:," onerror="throw new Error('run')"> "O'Neil" & Sons {{1}}`;
/**
 * Matched anywhere in a field's name, so product_name counts as well as name. KEYS then takes out
 * the fields that records are found by, such as username.
 */
const NAMES = /name|remark|title|address|city|fname|lname|reason|description|caption/i;
/** What the back office or a driver of these stories knows a record by. */
const KEYS = /^(username|outlet_name|terminalname|device_name|display_name|prefix.*|oemproductname)$/;
/** Then a dinner for two costs ten digits. */
const AMOUNTS = /price|total|amount|paid$|purchaserate|baldue|balance|^cash$|expected|counted|variance/i;
const TABLES = [
  'account_entry',
  'product',
  'category',
  'subcategory',
  'menu',
  'modifier_group',
  'folio',
  'floor',
  'reason',
  'waiter',
  'account',
  'guest',
  'stay',
  'queue',
  'item',
  'item_category',
  'document',
  'storage_area',
  'unit',
  'discount',
  'extra_charge',
  'payment_type',
  'tax_group',
  'course',
  'user',
  'market_order',
  'driver',
  'member',
  'shift',
];

/** Of the first account in the list. */
async function fillLedger(office: BackOffice): Promise<void> {
  const [account] = await office.demo<{ cfaccountunkid: string }[]>(
    'table/account?business_name=Harbour Law',
  );
  const [{ outletunkid, workingdate }] =
    await office.demo<{ outletunkid: string; workingdate: string }[]>('table/outlet');
  // Both entries share all but crdb and the amount. They are stored a minute after midnight of the
  // outlet's working date, so they fall on that day.
  const entry = {
    ...{ contractunkid: account.cfaccountunkid, outletunkid, isvoid: false, comment: 'Invoice 7' },
    ...{ setdate: workingdate, stored_at: `${workingdate} 00:01:00` },
  };
  await office.demo('table/account_entry', { add: { ...entry, crdb: '1', baseamount: '59.19' } });
  await office.demo('table/account_entry', { add: { ...entry, crdb: '0', baseamount: '12.50' } });
}

/**
 * Goes down through lists and objects and builds a new value, leaving the given one as it was.
 * What to do with a value is judged by the key it stands under; a list hands its own key on to its
 * items.
 */
function spoil(value: unknown, field = ''): unknown {
  if (Array.isArray(value)) return value.map((one) => spoil(one, field));
  if (value && typeof value === 'object')
    return Object.fromEntries(Object.entries(value).map(([key, inner]) => [key, spoil(inner, key)]));
  // Zero, an empty text and words give no number to enlarge and fall through to the check of
  // names. The type is kept, as the back office holds some amounts as text: '12.50' becomes
  // '1250000.0000', and the number 12.5 becomes 1250000.
  if (AMOUNTS.test(field) && Number(value)) {
    const amount = Number(value) * 1e5;
    return typeof value === 'string' ? amount.toFixed(4) : amount;
  }
  // Only texts with something in them are lengthened, and those of mere digits, dots, commas and
  // blanks stay, since they may be read as numbers. 'Soup' under product_name gets the markup
  // behind it; under display_name it stays, and so does '1,250' under title.
  return typeof value === 'string' &&
    value &&
    NAMES.test(field) &&
    !KEYS.test(field) &&
    !/^[\d.,\s]*$/.test(value)
    ? value + HOSTILE
    : value;
}

async function spoilNames(office: BackOffice): Promise<void> {
  // Comes first, so that the two new entries are enlarged with the rest: account_entry is one of
  // the tables below, and '59.19' turns into '5919000.0000'.
  await fillLedger(office);
  for (const table of TABLES) {
    const save = spoil(await office.demo<object[]>(`table/${table}`));
    await office.demo(`table/${table}`, { save });
  }
}

/** English for good: agreed words, and those that come from the back office's rows and reports. */
const FIXED =
  /^(All|Birthday|Categories|Choose a date|Close|Completed|Created|Date|Default|Delivery|Dine In|Discounts|Enter|Extra charges|From|Hold|Later|Menu items|New|No|Order types|Outlet|Past Synced Orders|Payments|Pending|Phone|Quantity|Received|Rejected|Room Service|Running|Stock|Subcategories|Summary|Taxes|Today|User|Yes|Yesterday)$/i;
/**
 * FIXED has to match a caption from end to end, whatever its case: 'Date' is left out, while a
 * longer caption that begins with it would stay. Captions without two letters in a row are left
 * out as well, as they say nothing about a language.
 */
const CAPTIONS = Object.values(englishPack())
  .flatMap((texts) => Object.values(texts))
  .filter((caption) => /[a-z]{2}/i.test(caption) && !FIXED.test(caption));

/** Runs in the page, for a user of another language: captions that are still in English. */
const UNTRANSLATED = `(() => {
  const captions = new Set(${JSON.stringify(CAPTIONS)});
  const shown = [...document.querySelectorAll('ion-app *')].filter((one) => one.checkVisibility({ visibilityProperty: true }));
  const texts = shown.flatMap((one) => [
    one.title, one.ariaLabel, one.placeholder,
    ...[...one.childNodes].map((child) => child.nodeType === Node.TEXT_NODE && child.data.trim()),
  ]);
  return [...new Set(texts)].filter((text) => captions.has(text)).map((text) => 'not translated: ' + text);
})()`;

/** Runs in the page: what is on it that nobody can read. */
const UNREADABLE = `(() => {
  const faults = [];
  const say = (what, one) => faults.push(what + ': ' + one.outerHTML.slice(0, 160));
  const all = (selector) => [...document.querySelectorAll(selector)].filter((one) => one.checkVisibility({ visibilityProperty: true }));
  for (const one of all('h1, h2, h3, label, th:not([aria-hidden]), button, ion-button, legend, .chip, [role=tab], [role=option]')) {
    const named = one.innerText?.trim() || one.ariaLabel || one.title || one.getAttribute('aria-labelledby');
    if (!named && !one.querySelector('[aria-label], [title], img, input, [role=checkbox], button')) say('blank', one);
  }
  for (const one of all('.grid :is(thead th:not([data-phone=tick]), thead .cut, .num, td:has(> .tag))'))
    if (one.scrollWidth > one.clientWidth + 1 || one.scrollHeight > one.clientHeight + 4) say('cut off', one);
  for (const one of all('.grid th .cut'))
    if (one.scrollHeight > one.clientHeight + 4 && one.clientWidth < 72) say('no room for a name', one);
  const range = document.createRange();
  const texts = document.createTreeWalker(document.body, NodeFilter.SHOW_TEXT);
  while (texts.nextNode())
    for (const { 0: number, index } of texts.currentNode.data.matchAll(/\\d[\\d.,]{4,}\\d/g)) {
      range.setStart(texts.currentNode, index);
      range.setEnd(texts.currentNode, index + number.length);
      if (range.getBoundingClientRect().height > 1.5 * range.getClientRects()[0]?.height) say('broken in two', texts.currentNode.parentElement);
    }
  for (const one of all('.two td')) if (one.scrollHeight > one.clientHeight + 4) say('cut in height', one);
  for (const one of all('ion-app *')) {
    const shown = one.textContent.trim();
    if (!shown || one.scrollWidth <= one.clientWidth + 1) continue;
    const { overflowX, textOverflow } = getComputedStyle(one);
    // On a phone, a row's second line ends where its room does: a telephone number, too.
    const counts = /^[^\\w]{0,3}\\d[\\d.,:/]*$/.test(shown) && !one.closest('.two td:not([data-phone])');
    if (overflowX !== 'visible' && (counts || one.matches('.table-tile b'))) say('cut', one);
    else if (textOverflow === 'ellipsis' && !one.closest('[title]')) say('cut, and nowhere whole', one);
  }
  // With most of its height.
  const isReached = (one) => {
    const { x, y, width, height } = one.getBoundingClientRect();
    return one.contains(document.elementFromPoint(x + width / 2, y + height * 0.7));
  };
  for (const one of all(innerHeight > 600 ? '.keypad button:enabled' : 'keypad.dialog button:enabled'))
    if (!isReached(one)) say('key out of sight', one);
  const dialog = all('ion-modal, ion-popover').at(-1);
  const lists = all(dialog ? 'ion-modal .tiles' : '.page > .card.grow tbody, .tiles');
  for (const { children } of lists)
    if (children.length && ![...children].some(isReached)) say('nothing of a list in sight', children[0]);
  for (const one of dialog ? [] : all('.headbar :is(.who, .end > :has(.dot)), .page .carries-notices'))
    if (!isReached(one)) say('out of reach', one);
  const text = document.body.innerText;
  for (const [word] of text.matchAll(/\\bundefined\\b|\\bNaN\\b|\\[object \\w+\\]|\\b\\w+\\.lbl\\w+/g)) faults.push('text: ' + word);
  const { scrollWidth, clientWidth } = document.documentElement;
  if (scrollWidth > clientWidth) faults.push('wider than the window: ' + scrollWidth);
  return faults;
})()`;

/**
 * Gives the faults with the page's name and the size they were seen at, and fails nothing by
 * itself. The window keeps the last size, 1280 by 800, so whatever a caller does next happens
 * there.
 */
async function look(page: Page, name: string): Promise<string[]> {
  const found: string[] = [];
  for (const [width, height, way] of SIZES) {
    await page.setViewportSize({ width, height });
    // The page hears of its size with the next frame, and its parts of theirs with the one after.
    for (let frame = 0; frame < 2; frame++)
      await page.evaluate(() => new Promise((heard) => requestAnimationFrame(() => setTimeout(heard))));
    // UNREADABLE is a text that holds a function and its call, so the page evaluates it and hands
    // back the list. At the swiped sizes, swipeToEnds supplies the faults instead.
    const seek = () => (way === 'swiped' ? swipeToEnds(page) : page.evaluate<string[]>(UNREADABLE));
    // An empty first list is believed at once. One with faults is thrown away and the page is read
    // again after the wait, so only what lasts is told. At the heard sizes the first reading is
    // left out: undefined isn't 0, so these always wait, which also lets the page settle before
    // axe reads it.
    let faults = way === 'heard' ? undefined : await seek();
    // What a busy machine only draws late is none.
    if (faults?.length !== 0) {
      await page.waitForTimeout(250);
      faults = await seek();
    }
    const at = `${name} at ${width}x${height}`;
    // With SHOTS naming a folder, each size leaves a picture there, such as 'LoginPage at
    // 360x740.png'.
    if (process.env['SHOTS']) await page.screenshot({ path: `${process.env['SHOTS']}/${at}.png` });
    found.push(...faults.map((fault) => `${at}: ${fault}`));
    if (way !== 'heard') continue;
    const { violations } = await new AxeBuilder({ page })
      .withTags(RULES)
      .disableRules(BESIDE_THE_NAME)
      .analyze();
    // One broken rule can touch every row of a list, so three elements of each are enough. The
    // first line of axe's summary is a heading; the second names the first thing that is wrong.
    for (const { id, nodes } of violations)
      found.push(
        ...nodes
          .slice(0, 3)
          .map(
            ({ html, failureSummary }) =>
              `${at}: ${id}: ${html.slice(0, 200)} ${failureSummary?.split('\n')[1] ?? ''}`,
          ),
      );
  }
  return found;
}

/**
 * A road is the element that shows the page has opened, followed by what to press to get there.
 * Each road starts again from the first page, so none depends on where the one before it ended,
 * and the page must be signed in already. Faults are collected over all roads before anything
 * fails, except when a page doesn't open at all.
 */
async function walk(page: Page, roads: Record<string, Road>): Promise<void> {
  const found: string[] = [];
  for (const [name, [element, ...presses]] of Object.entries(roads)) {
    await page.goto('/');
    await expectFirstPage(page);
    await press(page, name, ...presses);
    await expect(page.locator(element), name).toBeVisible();
    // Looked at under a loader, the page could pass with its content not yet there.
    await expect(page.locator('.loader')).toHaveCount(0);
    // It slides away, and some of its words are English for good.
    await expect(page.locator('ion-menu.show-menu')).toHaveCount(0);
    // Asked once for each page, before the sizes, and it holds only for a user whose language
    // isn't English. A text counts when the whole of it, trimmed, equals a caption, so a caption
    // inside a longer sentence goes unnoticed.
    found.push(...(await page.evaluate<string[]>(UNTRANSLATED)).map((fault) => `${name}: ${fault}`));
    found.push(...(await look(page, name)));
  }
  // Joined into one text, so that a failure shows each fault on a line of its own.
  expect(found.join('\n')).toBe('');
}

/** The pages before the first one, and those that only a certain user or state leads to. */
const ON_THE_WAY = {
  LoginPage: ['page-login', async (page) => void (await page.goto('/'))],
  ForgotPasswordPage: [
    'page-forgot-password',
    async (page) => {
      await page.goto('/');
      await press(page, 'login', 'Forgot Password ?');
    },
  ],
  ResetPasswordPage: ['page-reset-password', (page) => page.goto('/#/reset-password/unknown')],
  ExpirePasswordPage: ['expire-password', (page) => submitLogin(page, 'newhire')],
  TerminalOutletPage: ['page-terminal-outlet', (page) => submitLogin(page, 'manager')],
  ShiftStartPage: ['page-shift-start', (page) => submitLogin(page, 'cashier')],
  ShiftManagementPage: [
    'page-shift-management',
    async (page, office) => {
      await setFirstPage(office, 'cashier', '0');
      await signIn(page, 'cashier');
      await press(page, 'shift', 'Menu', 'Shift management');
    },
  ],
  TermsAndConditionComponent: [
    'terms-and-condition',
    async (page, office) => {
      // Has to be set before the login, which is where the terms come up.
      await office.demo('table/company', { set: { isagreetermscondition: 0 } });
      await submitLogin(page, 'waiter');
    },
  ],
  FeatureAnnouncementComponent: [
    'feature-announcement',
    async (page, office) => {
      const content = { show_popup: '1', description: '<h1>News</h1>', popup_buttons: '1|0|1' };
      await office.demo('table/notice', { where: { kind: 'announcement' }, set: { content } });
      await submitLogin(page, 'waiter');
    },
  ],
  PrivilegeAccessPage: [
    'page-privilegeaccess',
    async (page, office) => {
      await setFirstPage(office, 'waiter', '3');
      await signIn(page, 'waiter');
    },
  ],
  LockScreenComponent: [
    'lock-screen',
    async (page, office) => {
      await signIn(page, 'waiter');
      // Asked again until the answer holds exactly one entry, so that the page isn't reloaded
      // before the block has taken hold.
      await expect.poll(() => office.demo('play', { as: 'device', do: 'block' })).toHaveLength(1);
      await page.reload();
    },
  ],
  BulkDayClosePage: [
    'bulkdayclose',
    async (page, office, openBrowser) => {
      await fallBehind(office);
      await office.demo('table/company', { set: { restrictDayClose: 'YES' } });
      await setFirstPage(office, 'manager', '0');
      // Somebody who is still signed in is the reason for this page.
      await signIn(await openBrowser({ platform: 'electron' }), 'waiter');
      await signIn(page, 'manager', { outlet: 'Kitchen' });
      await press(
        page,
        'close',
        'Close the day',
        'page-dayclose tbody [role=checkbox]',
        'Close several outlets',
      );
    },
  ],
  PeripheralSettingsPage: [
    'page-peripheral-settings',
    async (page, office) => {
      await office.demo('peripherals', {});
      await setFirstPage(office, 'manager', '0');
      await submitLogin(page, 'manager');
      await page.getByRole('button', { name: /^Outlet/ }).click();
      await page.getByRole('option', { name: 'Kitchen' }).click();
      await button(page, 'Get me in').click();
      await field(page, 'Terminal name').fill('Counter');
      await button(page, 'Save').click();
      await expectFirstPage(page);
      await press(page, 'settings', 'Menu', 'Peripheral Settings');
      // This view has no entry of its own in the map, so it is looked at on the way to the next
      // one. Its faults end the test here, before Cloud Print Settings is opened.
      expect(await look(page, 'PrintSwitches')).toEqual([]);
      await press(page, 'settings', 'Cloud Print Settings');
    },
  ],
} satisfies Partial<
  Record<
    PageName,
    [element: string, open: (page: Page, office: BackOffice, openBrowser: OpenBrowser) => Promise<unknown>]
  >
>;

/** Fails to compile when a page is registered that no road leads to. */
export const ALL_PAGES: Record<PageName, unknown> = { ...KITCHEN, ...BAR, ...STORE, ...ON_THE_WAY };

/** Dialogs of the order summary that take and divide money. */
const MONEY = {
  Settlement: ['settlement .keypad', 'tbody .deed'],
  SplitByQuantity: [
    '.left > division-pane',
    'tbody tr:nth-child(3) [role=checkbox]',
    'Split',
    '[role=option]:nth-child(2)',
    '[role=alertdialog] ion-button:last-child',
  ],
} satisfies Record<string, Road>;

/** Those that a waiter meets most. */
const DISHES = {
  Modifiers: [
    'modifier-modal .words',
    'Menu',
    'Take away',
    '[title^=Burgers]',
    '.tile[title^="Classic burger"]',
    '.order-line .name',
    'Modifiers',
  ],
  Quantity: ['keypad.dialog', 'Menu', 'Take away', '.tile', '.order-line .value'],
} satisfies Record<string, Road>;

/** In one story. Each is looked at in all sizes, which takes seconds. */
const PAGES_TOGETHER = 4;

test.describe('with names that nobody should have, in a language of long words', () => {
  // The roads are merged by name, so a name in MONEY or DISHES that is also in KITCHEN would
  // replace that road without a word.
  for (const [outlet, platform, roads] of [
    ['Kitchen', 'electron', { ...KITCHEN, ...MONEY, ...DISHES }],
    ['Garden Bar', 'electron', BAR],
    ['Central Store', 'web', STORE],
  ] as const)
    test.describe(outlet, () => {
      test.use({ platform });
      const pages = Object.entries(roads);
      // Ten roads would make three tests, of four, four and two. The loop ends before the list
      // does, so a slice holds at least one road and its first and last names can go into the
      // title.
      for (let at = 0; at < pages.length; at += PAGES_TOGETHER) {
        const some = pages.slice(at, at + PAGES_TOGETHER);
        test(`from ${some[0][0]} to ${some.at(-1)![0]}`, async ({ page, office }) => {
          // Which shows in the head, beside all that is there anyway.
          await play(office, 'marketplace', 'order', { source: 'swiggy' });
          await play(office, 'marketplace', 'complaint');
          // After the two plays, so that rows they add to these tables are spoiled too, and before
          // the sign-in, so that the application doesn't load the plain names first.
          await spoilNames(office);
          // Without a condition, this reaches all users. As no pack belongs to this language, an
          // English caption on the page is one that was never put through translation.
          await office.demo('table/user', { set: { language: 'made-up' } });
          await office.demo('table/company', { set: { allow_custom_receipt: 1 } });
          await setFirstPage(office, 'manager', '0');
          // The manager can still be found after the spoiling, because username is among KEYS, and
          // so can the outlet, because its table isn't among TABLES.
          await signIn(page, 'manager', { outlet });
          await walk(page, Object.fromEntries(some));
        });
      }
    });
});

// One test for each entry, since these pages need different users and settings and some change the
// back office on their way. The entry's function does all that leads to the page, sign-in
// included; the test then waits for the element and for the loader to go. Captions aren't checked
// here, as the users keep their own language.
for (const [name, [element, open]] of Object.entries(ON_THE_WAY)) {
  test(`${name} on the way in`, async ({ page, office, openBrowser }) => {
    await open(page, office, openBrowser);
    await expect(page.locator(element)).toBeVisible();
    await expect(page.locator('.loader')).toHaveCount(0);
    expect((await look(page, name)).join('\n')).toBe('');
  });
}
