// A start needs the tabs and one sub-group, not 10,000 products. So each sub-group's products are stored as a text
// of their own, which says only once what they have in common, and are made again when they are first asked for.
import { inAscii } from '../in-ascii.ts';
import type { MenuConfig, MenuSubGroup } from '../records/menu-records.ts';
import type { Bulky } from './local-store.ts';

type Fields = Record<string, unknown>;
type Entry = [key: string, product: Fields];

/** Neighbours that have the same fields. A row is a product's key, then its values of the `varying` fields. */
interface Table {
  first: Fields;
  varying: string[];
  rows: [string, ...unknown[]][];
}

interface PackedSubGroup extends Omit<MenuSubGroup, 'products'> {
  /** Where its text begins and ends in the menu's `bulk`. */
  packedAt?: [number, number];
}

export function packMenu(menu: MenuConfig): Bulky {
  let bulk = '';
  const outline = mapSubGroups(menu, (subGroup) => {
    const { products, ...rest } = subGroup;
    const entries = Object.entries<unknown>(products ?? {});
    if (!entries.length || !entries.every(isEntry)) return subGroup;
    const from = bulk.length;
    bulk += inAscii(JSON.stringify(alikeRuns(entries).map(tableOf)));
    return { ...rest, packedAt: [from, bulk.length] };
  });
  return { ...outline, bulk };
}

/** A menu that was stored without packing comes back as it is. */
export function unpackMenu({ bulk = '', ...outline }: MenuConfig & Partial<Bulky>): MenuConfig {
  return mapSubGroups(outline, (subGroup) => {
    const { packedAt, ...rest } = subGroup as PackedSubGroup;
    if (!packedAt) return subGroup;
    let products: Fields | undefined;
    return Object.defineProperty(rest, 'products', {
      enumerable: true,
      get: () => (products ??= productsOf(JSON.parse(bulk.slice(...packedAt)) as Table[])),
    });
  });
}

const isEntry = (entry: [string, unknown]): entry is Entry => typeof entry[1] === 'object' && !!entry[1];

function alikeRuns(entries: Entry[]): Entry[][] {
  const runs: Entry[][] = [];
  let fields: string | undefined;
  for (const entry of entries) {
    const own = Object.keys(entry[1]).join();
    if (own !== fields) runs.push([]);
    fields = own;
    runs.at(-1)!.push(entry);
  }
  return runs;
}

function tableOf(run: Entry[]): Table {
  const [[, first]] = run;
  // Products must not come to share a list or a record.
  const varying = Object.keys(first).filter(
    (name) => typeof first[name] === 'object' || run.some(([, product]) => product[name] !== first[name]),
  );
  return {
    first,
    varying,
    rows: run.map(([key, product]) => [key, ...varying.map((name) => product[name])]),
  };
}

function productsOf(tables: Table[]): Fields {
  const products: Fields = {};
  for (const { first, varying, rows } of tables) {
    for (const row of rows) {
      const product = (products[row[0]] = Object.assign({}, first));
      varying.forEach((name, at) => (product[name] = row[at + 1]));
    }
  }
  return products;
}

function mapSubGroups(menu: MenuConfig, change: (subGroup: MenuSubGroup) => object): MenuConfig {
  return mapMembers(menu, 'menugroup', (group: object) => mapMembers(group, 'menusubgroup', change));
}

/** A copy of `owner` with the members of its record `name` changed. What is missing or empty stays so. */
function mapMembers<Member>(owner: object, name: string, change: (member: Member) => object): object {
  const members = Object.entries((owner as Record<string, Record<string, Member> | undefined>)[name] ?? {});
  if (!members.length) return owner;
  return { ...owner, [name]: Object.fromEntries(members.map(([key, member]) => [key, change(member)])) };
}
