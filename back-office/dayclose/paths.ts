import { paths } from '../core/paths.ts';

paths({
  'dayclose/getCurrentWorkingDate': { ok: 'Success', run: (c) => ({ currentDate: c.day }) },
});
