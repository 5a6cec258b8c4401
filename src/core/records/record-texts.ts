import type { RecordJournal } from './record-journal.ts';

declare const Zone: { root: { run<Result>(work: () => Result): Result } };

const REVISION = 'records-revision';
/** A text that never grows can be rewritten in a full storage. */
const REVISION_DIGITS = 12;

/**
 * The texts behind `StorageService`. Browsers write their key-value storage to the disk seconds or minutes
 * late, so a terminal copies every change to a journal at once, and starts from whichever is newer.
 */
export class RecordTexts {
  private journal?: RecordJournal;
  private revision = 0;
  /** What the key-value storage had no room for. */
  private readonly overflow = new Map<string, string>();
  private readonly changed = new Set<string>();
  /** Until the journal has been read: what changed meanwhile. Written at once, it would take an old storage along. */
  private early?: Set<string>;
  private journalIsWhole = false;
  private writing = Promise.resolve();

  /** Before anything reads a record. Never rejects: a terminal without its journal still takes orders. */
  async open(journal: RecordJournal): Promise<void> {
    this.journal = journal;
    this.early = new Set();
    const notJson = await this.recover(journal).catch((error: unknown) => {
      console.warn('No record journal', error);
      return this.notJson();
    });
    const { early } = this;
    this.early = undefined;
    for (const key of early) this.note(key);
    const garbled = notJson.filter((key) => /^[[{]/.test(this.get(key)!));
    // Nobody can work with half of the master data, and a login fetches them all anew.
    if (garbled.length) for (const key of [...garbled, 'islogin']) this.remove(key);
  }

  keys(): string[] {
    return [...new Set([...Object.keys(localStorage), ...this.overflow.keys()])].filter(
      (key) => key !== REVISION,
    );
  }

  get(key: string): string | null {
    return this.overflow.get(key) ?? localStorage.getItem(key);
  }

  /** Throws in a full storage, unless the journal takes the text. */
  set(key: string, text: string): void {
    if (this.get(key) === text) return;
    this.place(key, text);
    if (this.journal?.holds(key)) this.note(key);
  }

  remove(key: string): void {
    localStorage.removeItem(key);
    this.overflow.delete(key);
    if (this.journal?.holds(key)) this.note(key);
  }

  /** Resolves when all changes so far are in the journal, or have failed to get there. */
  flush(): Promise<void> {
    return this.writing;
  }

  /** Gives the keys whose texts are still no JSON. */
  private async recover(journal: RecordJournal): Promise<string[]> {
    // The texts are checked while the journal opens.
    const opening = journal.head();
    const notJson = this.notJson();
    const head = await opening;
    const own = Number(localStorage.getItem(REVISION)) || 0;
    const isBehind = own < head.revision;
    const texts = await journal.read(isBehind ? undefined : [...head.overflowing, ...notJson]);
    if (isBehind)
      for (const key of this.keys()) if (journal.holds(key) && !texts.has(key)) localStorage.removeItem(key);
    for (const [key, text] of texts) {
      // Raw records are no JSON either, but then neither is their copy.
      if (isBehind || head.overflowing.includes(key) || isJson(text)) this.place(key, text);
    }
    this.journalIsWhole = head.revision > 0 && own <= head.revision;
    this.setRevision(Math.max(own, head.revision));
    if (!this.journalIsWhole) this.note(REVISION);
    return this.notJson([...notJson, ...texts.keys()]);
  }

  private notJson(keys = this.keys()): string[] {
    return keys.filter((key) => this.get(key) && !isJson(this.get(key)!));
  }

  private place(key: string, text: string): void {
    try {
      localStorage.setItem(key, text);
      this.overflow.delete(key);
    } catch (error) {
      if (!this.journal?.holds(key)) throw error;
      this.overflow.set(key, text);
    }
  }

  /** The count follows the change, so a storage that has reached the disk with it holds the change too. */
  private note(key: string): void {
    const { journal } = this;
    if (!journal) return;
    if (this.early) return void this.early.add(key);
    // Another window may have counted on.
    this.setRevision(Math.max(this.revision, Number(localStorage.getItem(REVISION)) || 0) + 1);
    // Outside Angular's zone, or each write would have the screen checked again.
    if (!this.changed.size) this.writing = Zone.root.run(() => this.writing.then(() => this.write(journal)));
    this.changed.add(key);
  }

  private setRevision(revision: number): void {
    this.revision = revision;
    try {
      localStorage.setItem(REVISION, String(revision).padStart(REVISION_DIGITS, '0'));
    } catch {
      // Without a count the storage passes for old, and the next start takes the journal.
    }
  }

  private async write(journal: RecordJournal): Promise<void> {
    const whole = !this.journalIsWhole;
    const texts = (whole ? this.keys().filter(journal.holds) : [...this.changed]).map(
      (key): [string, string | null] => [key, this.get(key)],
    );
    this.changed.clear();
    try {
      await journal.write({ revision: this.revision, overflowing: [...this.overflow.keys()] }, texts, whole);
      this.journalIsWhole = true;
    } catch (error) {
      this.journalIsWhole = false;
      console.warn('The record journal was not written', error);
    }
  }
}

export const recordTexts = new RecordTexts();

function isJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}
