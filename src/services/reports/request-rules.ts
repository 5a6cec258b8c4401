// The words in which `report-requests.ts` and `export-requests.ts` are written. Plain TypeScript.
import type { ChoiceRow } from '../../core/choice-row.ts';
import { dateText, readDate } from '../../core/dates/date-forms.ts';
import type { CompanySettings } from '../../core/records/session-records.ts';
import type { Flag, Numeric } from '../../core/records/values.ts';
import type { TextKey } from '../../core/texts/text.ts';
import type { FilterValues, ReportRequestInfo } from './report-records.ts';

/** Everything that a request is made from. */
export interface Run {
  values: FilterValues;
  template?: string;
  /** The outlet's `exclude_voided_by_splitormerge`, as stored. */
  setting?: Flag;
  company: Partial<CompanySettings>;
  language?: string;
  now: Date;
  /** Empty when the pack lacks it. */
  text(key: TextKey): string;
  showDate(day: string): string;
}

/** Undefined leaves the field out. */
export type Rule<Value = Numeric | undefined> = (run: Run) => Value;
export type Body = Record<string, Rule | Numeric>;
/** One part of the filter description; the empty text adds nothing. */
export type Part = Rule<string>;

export interface RequestRow {
  body: Body;
  says: Part[];
  /** What the run changes about layout and labels. */
  info?: (run: Run, info: ReportRequestInfo) => Partial<ReportRequestInfo>;
}

/** The rows chosen in a filter, whether it takes one or many. */
export function chosen(values: FilterValues, field: string): ChoiceRow[] {
  const value = values[field];
  return value && typeof value === 'object' ? [value].flat() : [];
}

export const idsOf = (values: FilterValues, field: string): string =>
  chosen(values, field)
    .map((row) => row.id)
    .join(',');

export const id =
  (field: string): Rule<Numeric> =>
  (run) =>
    chosen(run.values, field)[0]?.id ?? '';
export const ids =
  (field: string): Rule<string> =>
  (run) =>
    idsOf(run.values, field);
export const names =
  (field: string): Rule<string> =>
  (run) =>
    chosen(run.values, field)
      .map((row) => row.value)
      .join(',');
export const ticked =
  (field: string, yes: Numeric = '1', no: Numeric = '0'): Rule<Numeric> =>
  (run) =>
    run.values[field] === true ? yes : no;
export const caption =
  (key: TextKey): Rule =>
  (run) =>
    run.text(key) || undefined;

/** A typed text or a day. */
export const typed =
  (field: string): Rule<string | undefined> =>
  ({ values: { [field]: value } }) =>
    typeof value === 'string' ? value : undefined;
export const day =
  (field: string): Rule<string> =>
  (run) =>
    typed(field)(run) ?? '';

/** The chosen `date` with other parts; a day beyond its month's end counts on into the next. */
export function movedDate(
  run: Run,
  move: (year: number, month: number, day: number) => [number, number, number],
): string {
  const date = readDate(day('date')(run));
  return dateText(new Date(...move(date.getFullYear(), date.getMonth(), date.getDate())));
}

export const labelled =
  (label: TextKey | Part, value: Rule): Part =>
  (run) => {
    const shown = value(run);
    return shown ? `${typeof label === 'string' ? run.text(label) : label(run)}: ${shown}` : '';
  };

/** The rows chosen in a filter. The select row, and the number 0, are no choice. */
export const choice = (label: TextKey | Part, field: string): Part =>
  labelled(label, (run) =>
    chosen(run.values, field)
      .filter((row) => row.id)
      .map((row) => row.value)
      .join(','),
  );

export const between = (from: Rule<string>, to: Rule<string>): Part =>
  labelled(
    'common_report.lbl1',
    (run) => `${run.showDate(from(run))} ${run.text('common_report.lbl2')} ${run.showDate(to(run))}`,
  );

export function bodyOf(body: Body, run: Run): Record<string, Numeric | undefined> {
  return Object.fromEntries(
    Object.entries(body).map(([field, rule]) => [field, typeof rule === 'function' ? rule(run) : rule]),
  );
}

export const descriptionOf = (parts: Part[], run: Run): string =>
  parts
    .map((part) => part(run))
    .filter(Boolean)
    .join('; ');
