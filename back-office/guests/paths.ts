import { paths } from '../core/paths.ts';
import { guests, type Guest } from './tables.ts';

const MAX_FOUND = 20;

function search(text: string): Guest[] {
  const wanted = text.trim().toLowerCase();
  const matches = ({ name, mobile, phone, email }: Guest) =>
    [name, mobile, phone, email].some((field) => field.toLowerCase().includes(wanted));
  return wanted ? guests.all({ isactive: '1' }).filter(matches).slice(0, MAX_FOUND) : [];
}

paths({
  'frontservice/searchguest': { run: (c) => ({ data: search(c.text('searchtext')) }) },
});
