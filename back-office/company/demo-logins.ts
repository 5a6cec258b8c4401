import { sectionsOf } from '../core/seed.ts';
import type { CompanySection } from './seed.ts';

/** The table that the start prints. It comes from the seed: the data hold only hashes. */
export function demoLogins(seed: string): string {
  const { company, password, users } = sectionsOf(seed)['company'] as CompanySection;
  const rows = users.map((user) => `  ${user.username.padEnd(10)}${user.pin.padEnd(6)}${user.role ?? ''}`);
  return [
    `\nRestaurant code ${company.companycode}, password ${password}\n`,
    '  login     PIN   may',
    ...rows,
    '',
  ].join('\n');
}
