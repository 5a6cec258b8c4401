import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import type { FilterValues, ReportLabels } from './report-records.ts';
import type { Run } from './request-rules.ts';

/** From the reply until its window or file, so that the loader has gone by then. */
export const HAND_OVER_MS = 1000;

const common = new Common();
const storage = new StorageService();

/** The filled-in values, with the settings of this moment. */
export const runOf = (values: FilterValues, template?: string): Run => ({
  values,
  template,
  setting: common.getOutletConfig('other')?.exclude_voided_by_splitormerge,
  company: common.getCompanysetting(),
  language: common.getUserSetting().language,
  now: new Date(),
  text,
  showDate: (day) => DateTimeUtil.formatedDate(day),
});

/** The text behind a key that the back office names; the key itself when the pack lacks it. */
export const reportText = (key: string): string => text(`report.${key}` as TextKey, key);

/** A label with a dot is a caption if the pack has such a group; anything else stays. */
export function resolvedLabels(labels: ReportLabels | undefined): ReportLabels {
  const pack = storage.read('langdata') ?? {};
  const resolved = (label: ReportLabels[string]) => {
    const [group, key] = String(label).split('.');
    return key !== undefined && Object.hasOwn(pack, group)
      ? text(`${group}.${key}` as TextKey) || undefined
      : label;
  };
  return Object.fromEntries(Object.entries(labels ?? {}).map(([name, label]) => [name, resolved(label)]));
}
