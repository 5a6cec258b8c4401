import { existsSync, readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { addDays, dateText } from './clock.ts';
import { nextId, type Table } from './store.ts';
import { isFields, type Fields } from './values.ts';

export interface SeedOptions {
  /** "demo", "empty" or the name of a file. */
  seed: string;
  /** Generated products on top of the seed's. */
  products: number;
  /** Days of past orders; the seed's own number when not given. */
  history?: number;
  /** Every outlet with a menu takes orders from guests' phones, whatever the seed says. */
  guestOrders?: boolean;
}

/** What a domain's `seed.ts` exports. */
export interface DomainSeed {
  /** Domains whose rows must be there first. Company, catalog, floor and devices always are. */
  after?: readonly string[];
  seed(source: Seed): void;
}

const FOLDER = join(import.meta.dirname, '../seed');
const RELATIVE_DATE = /^([+-]\d+)d(?: (\d\d:\d\d))?$/;

const readJson = (file: string) => JSON.parse(readFileSync(file, 'utf8')) as Fields;

export const seedExists = (name: string): boolean => existsSync(join(FOLDER, name)) || existsSync(name);

/** The sections of a seed by name: a folder has a file for each, a single file a field. */
export function sectionsOf(name: string): Fields {
  const folder = join(FOLDER, name);
  if (/^\w+$/.test(name) && existsSync(folder)) {
    const files = readdirSync(folder).filter((file) => file.endsWith('.json'));
    return Object.fromEntries(files.map((file) => [file.slice(0, -5), readJson(join(folder, file))]));
  }
  const { extends: base, ...own } = readJson(name);
  const sections = typeof base === 'string' ? sectionsOf(base) : {};
  for (const [key, section] of Object.entries(own)) {
    const inherited = sections[key];
    sections[key] = isFields(inherited) && isFields(section) ? { ...inherited, ...section } : section;
  }
  return sections;
}

/** The seed files with their names and dates resolved. */
export class Seed {
  readonly options: SeedOptions;
  private readonly sections: Fields;
  private readonly ids = new Map<string, string>();
  private randomState = 20_240_304;

  constructor(options: SeedOptions) {
    this.options = options;
    this.sections = sectionsOf(options.seed);
    this.collectNames(this.sections);
  }

  /**
   * The file `name`.json, or nothing when this seed has none. "@x" has become the id of the row named x,
   * also as a key and in "@x,@y"; that row's `$` holds the same id; "-3d" and "-3d 19:40" have become dates.
   */
  section<Section>(name: string): Section | undefined {
    return this.resolve(this.sections[name]) as Section | undefined;
  }

  /** The id of the row that carries `"$": name`. */
  id(name: string): string {
    const id = this.ids.get(name);
    if (!id) throw new Error(`No row of the seed is named "${name}".`);
    return id;
  }

  /** Stores rows of a section, each laid over `defaults`, under its named id or the next one. */
  load<Row extends object, Id extends keyof Row & string>(
    table: Table<Row, Id>,
    rows: readonly (Partial<NoInfer<Row>> & { $?: string })[] = [],
    defaults: Partial<NoInfer<Row>> = {},
  ): Row[] {
    return rows.map(({ $, ...row }) =>
      table.save({ [table.idField]: $ ?? nextId(), ...defaults, ...row } as Row),
    );
  }

  /** From 0 to below 1, the same series at every start. */
  random(): number {
    this.randomState = (this.randomState * 48_271) % 2_147_483_647;
    return this.randomState / 2_147_483_647;
  }

  pick<Item>(items: readonly Item[]): Item {
    return items[Math.floor(this.random() * items.length)];
  }

  private collectNames(value: unknown): void {
    if (typeof value !== 'object' || value === null) return;
    if (isFields(value) && typeof value['$'] === 'string') {
      if (this.ids.has(value['$'])) throw new Error(`Two rows of the seed are named "${value['$']}".`);
      this.ids.set(value['$'], nextId());
    }
    for (const inner of Object.values(value)) this.collectNames(inner);
  }

  private resolve(value: unknown): unknown {
    if (typeof value === 'string') return this.resolveText(value);
    if (Array.isArray(value)) return value.map((inner) => this.resolve(inner));
    if (!isFields(value)) return value;
    return Object.fromEntries(
      Object.entries(value).map(([key, inner]) =>
        key === '$' ? [key, this.id(inner as string)] : [this.resolveText(key), this.resolve(inner)],
      ),
    );
  }

  private resolveText(text: string): string {
    if (text.startsWith('@')) return text.replace(/@([\w-]+)/g, (_, name: string) => this.id(name));
    const [, days, time] = RELATIVE_DATE.exec(text) ?? [];
    if (!days) return text;
    return dateText(addDays(Number(days))) + (time ? ` ${time}:00` : '');
  }
}
