/*
 * Loads the terminals of the `devices` section, with `BLANK_TERMINAL` as the defaults.
 */
import type { Seed } from '../core/seed.ts';
import { BLANK_TERMINAL, terminals, type Terminal } from './tables.ts';

export function seed(source: Seed): void {
  source.load(terminals, source.section<{ terminals: Terminal[] }>('devices')?.terminals, BLANK_TERMINAL);
}
