import { StorageService } from '../../core/records/storage.service.ts';
import type { LanguagePack } from '../../core/texts/language-pack.ts';

const GROUPS =
  'common delivery_manager dinein discount front_common item navigation order outlet tooltip'.split(' ');

/** The language pack comes with a login; without one the kit's groups are taken from the demo's files. */
export async function provideKitCaptions(): Promise<void> {
  const storage = new StorageService();
  if (storage.read('langdata')) return;
  const groups = await Promise.all(
    GROUPS.map(async (group) => {
      const file = (await import(`../../../back-office/text/en/${group}.json`)) as { default: object };
      return [group, file.default];
    }),
  );
  storage.add('langdata', Object.fromEntries(groups) as LanguagePack);
}
