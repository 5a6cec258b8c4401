import type { StorageService } from '../../core/records/storage.service.ts';
import type { LabelMapKey } from '../../core/records/stored-records.ts';
import type { LanguagePack } from '../../core/texts/language-pack.ts';
import { LABEL_SOURCES } from './label-sources.ts';

type Labels = Record<string, string>;

/** What the pack lacks is left empty. */
export function storeLabelMaps(storage: StorageService, pack: LanguagePack | undefined): void {
  const groups = (pack ?? {}) as Partial<Record<string, Partial<Labels>>>;
  const caption = (source: string) => {
    const [group, key] = source.split('.');
    return groups[group]?.[key] ?? '';
  };
  const ownTexts: Partial<Record<string, Labels>> = {
    roomservice: { lbl_res: 'Res #' },
    shiftmanagementdetail: { lbl_close: 'Close' },
    transactionlock: { lbl_close: 'Close' },
    settlement: { lbl_settle: 'Settle' },
    dayclose: {
      lbl_prev: 'Prev',
      lbl_nextworkingdate: `${caption('common.lbl14')} ${caption('front_common.lbl_workingdate')}`,
      lbl_loginfrom: caption('front_common.lbl_loginfrom') || 'Login From',
    },
  };

  for (const [map, sources] of Object.entries(LABEL_SOURCES)) {
    const labels = Object.entries(sources).map(([name, source]) => [name, caption(source)] as const);
    storage.add(map as LabelMapKey, { ...Object.fromEntries(labels), ...ownTexts[map] });
  }
}
