import { existsSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { refuse } from './refusal.ts';
import { Seed, seedExists, type DomainSeed, type SeedOptions } from './seed.ts';
import { openStore, remember, restore, transaction } from './store.ts';

const ROOT = join(import.meta.dirname, '..');
const SEEDED_FIRST = ['company', 'catalog', 'floor', 'devices'];
const seeds = new Map<string, DomainSeed>();
let opened: SeedOptions = { seed: 'demo', products: 0 };

async function importDomainFile(domain: string, name: string): Promise<unknown> {
  const file = join(ROOT, domain, name);
  if (!existsSync(file)) return undefined;
  try {
    return await import(pathToFileURL(file).href);
  } catch (cause) {
    throw new Error(`The back office can't load ${domain}/${name}: ${String(cause)}`, { cause });
  }
}

/** Imports `paths.ts` and `seed.ts` of every folder that has one. */
export async function loadDomains(): Promise<void> {
  const domains = readdirSync(ROOT).filter((name) => name !== 'core');
  await Promise.all(
    domains.map(async (domain) => {
      await importDomainFile(domain, 'paths.ts');
      const seed = (await importDomainFile(domain, 'seed.ts')) as DomainSeed | undefined;
      if (!seed) return;
      if (typeof seed.seed !== 'function')
        throw new Error(`${domain}/seed.ts must export a function \`seed\`.`);
      seeds.set(domain, seed);
    }),
  );
}

/** Opens the data, in memory unless a file is given, and seeds them when they are new. */
export function openData(options: SeedOptions, file?: string): void {
  if (!openStore(file)) transaction(() => seedDomains(new Seed(options)));
  remember();
  opened = options;
}

/** Back to the data as they were opened, or on to fresh ones in memory from another seed. */
export function resetData(seed = opened.seed): void {
  if (seed === opened.seed) return restore();
  if (!seedExists(seed)) refuse(`There is no seed ${seed}.`);
  openData({ ...opened, seed });
}

function seedDomains(source: Seed): void {
  const done = new Set<string>();
  const visit = (name: string) => {
    const domain = seeds.get(name);
    if (!domain || done.has(name)) return;
    done.add(name);
    domain.after?.forEach(visit);
    try {
      domain.seed(source);
    } catch (cause) {
      throw new Error(`The seed of ${name} failed: ${String(cause)}`, { cause });
    }
  };
  [...SEEDED_FIRST, ...[...seeds.keys()].sort()].forEach(visit);
}
