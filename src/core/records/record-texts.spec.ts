/*
 * Checks what a start makes of localStorage and the journal when they disagree. A new
 * `RecordTexts` over the same two storages stands for a restart: one instance writes, the test
 * damages or rewinds a storage, and the next instance shows the outcome. Every test begins with
 * `SESSION` in both, at count 4: one for the first whole copy, three for the records.
 */
import { deleteDB } from 'idb';
import { RecordJournal } from './record-journal.ts';
import { RecordTexts } from './record-texts.ts';

const journal = () => new RecordJournal('records', () => true);

async function start(): Promise<RecordTexts> {
  const texts = new RecordTexts();
  await texts.open(journal());
  await texts.flush();
  return texts;
}

const all = (texts: RecordTexts) => Object.fromEntries(texts.keys().map((key) => [key, texts.get(key)]));

function fillStorage(): void {
  // Each size is tried once, so what remains at the end is too little for another record.
  for (let size = 2 ** 22; size >= 1; size /= 2) {
    try {
      localStorage.setItem(String(size), 'x'.repeat(size));
    } catch {
      // Half as much may fit.
    }
  }
}

describe('the record store at a start', () => {
  const SESSION = { islogin: 'true', acid: 'raw token', appSetting: '{"next_counter":9}' };
  let texts: RecordTexts;

  beforeEach(async () => {
    await deleteDB('records');
    texts = await start();
    for (const [key, text] of Object.entries(SESSION)) texts.set(key, text);
    await texts.flush();
  });

  afterEach(() => {
    vi.restoreAllMocks();
    localStorage.clear();
  });

  it('has the changes that the browser had not written when it was killed', async () => {
    // The count is among these entries, so putting them back rewinds it to 4 while the journal
    // stands at 6.
    const onDisk = Object.entries<string>(localStorage);
    texts.set('appSetting', '{"next_counter":10}');
    texts.remove('acid');
    await texts.flush();
    for (const [key, text] of onDisk) localStorage.setItem(key, text);

    expect(all(await start())).toEqual({ islogin: 'true', appSetting: '{"next_counter":10}' });
  });

  it('keeps them when somebody changes a record before they are read', async () => {
    const onDisk = Object.entries<string>(localStorage);
    texts.set('appSetting', '{"next_counter":10}');
    await texts.flush();
    for (const [key, text] of onDisk) localStorage.setItem(key, text);

    const hasty = new RecordTexts();
    const opened = hasty.open(journal());
    // Counted at once, this change would raise the old storage from 4 to 5, level with the
    // journal, and its outdated `appSetting` would win.
    hasty.set('acid', 'another token');
    await opened;
    await hasty.flush();
    localStorage.clear();
    expect((await start()).get('appSetting')).toBe('{"next_counter":10}');
  });

  it.each<[string, () => unknown]>([
    ['an emptied storage', () => localStorage.clear()],
    ['a record cut short', () => localStorage.setItem('appSetting', '{"next_')],
    ['a record of noise', () => localStorage.setItem('appSetting', '\0\0')],
    ['a deleted journal', () => deleteDB('records')],
  ])('mends %s, and again the time after', async (_, damage) => {
    await damage();
    expect(all(await start())).toEqual(SESSION);
    // Now only the journal can supply the records, so the first start must have left it complete.
    localStorage.clear();
    expect(all(await start())).toEqual(SESSION);
  });

  it('asks for a login when a garbled record has no copy', async () => {
    localStorage.setItem('appSetting', '{"next_');
    await deleteDB('records');
    // `islogin` goes with the garbled record; the token is no JSON either, but stays because it
    // doesn't begin like an object or list.
    expect(all(await start())).toEqual({ acid: SESSION.acid });
  });

  it('has what found no room in a full storage', async () => {
    fillStorage();
    texts.set('appSetting', '{"next_counter":10}');
    texts.set('unsavedDirtyOrders', '[{}]');
    await texts.flush();
    expect(all(await start())).toMatchObject({
      appSetting: '{"next_counter":10}',
      unsavedDirtyOrders: '[{}]',
    });
  });

  it('is not set back by a journal that missed a write', async () => {
    vi.spyOn(RecordJournal.prototype, 'write').mockRejectedValueOnce(
      new DOMException('', 'QuotaExceededError'),
    );
    texts.set('appSetting', '{"next_counter":10}');
    await texts.flush();
    // The storage is at 5 and the journal at 4, so the storage wins and the journal is rewritten
    // whole.
    expect((await start()).get('appSetting')).toBe('{"next_counter":10}');
    localStorage.clear();
    expect((await start()).get('appSetting')).toBe('{"next_counter":10}');
  });
});
