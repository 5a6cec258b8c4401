import type { StorageService } from '../../core/records/storage.service.ts';
import type { LanguagePack } from '../../core/texts/language-pack.ts';

/** Stores the pack, and the screens' label maps as soon as their code is there: nothing here reads them. */
export function storeLanguage(storage: StorageService, pack: LanguagePack | undefined): void {
  storage.addAll({ common_report: pack?.common_report, langdata: pack });
  import('./label-maps.ts').then(
    ({ storeLabelMaps }) => storeLabelMaps(storage, pack),
    () => undefined,
  );
}
