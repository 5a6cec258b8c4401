import { dateText } from '../../../core/dates/date-forms.ts';
import type {
  FilterValue,
  FilterValues,
  ReportFilterField,
} from '../../../services/reports/report-records.ts';

export const DATE_RANGE = 'dateRangePicker';
const RANGE_FIELDS = ['startDate', 'endDate'];

const controlsOf = (field: string) => (field === DATE_RANGE ? RANGE_FIELDS : [field]);

/** The values of one report's filters. A filter that is switched off keeps its value, but doesn't take part. */
export class FilterForm {
  readonly filters: ReportFilterField[];
  /** Also of the filters that are switched off. */
  readonly values: FilterValues = {};
  private readonly off = new Set<string>();

  constructor(filters: ReportFilterField[], now = new Date()) {
    this.filters = filters;
    for (const { field, type } of filters) {
      const start = field === DATE_RANGE ? dateText(now) : type === 'checkbox' ? false : '';
      for (const control of controlsOf(field)) this.values[control] = start;
    }
  }

  /** What a request is made from. */
  get value(): FilterValues {
    return Object.fromEntries(Object.entries(this.values).filter(([control]) => !this.off.has(control)));
  }

  get invalid(): boolean {
    return Object.keys(this.value).some((control) => this.isMissing(control));
  }

  get isInverted(): boolean {
    const { startDate, endDate } = this.value;
    return !!startDate && !!endDate && endDate < startDate;
  }

  has(control: string): boolean {
    return control in this.values;
  }

  /** Fields that the form lacks are ignored. */
  set(values: Record<string, FilterValue>): void {
    for (const [control, value] of Object.entries(values))
      if (this.has(control)) this.values[control] = value;
  }

  /** Shows or hides filters. */
  offer(offered: boolean, ...fields: string[]): void {
    for (const filter of this.filters.filter(({ field }) => fields.includes(field))) {
      filter.display = offered;
      for (const control of controlsOf(filter.field)) this.off[offered ? 'delete' : 'add'](control);
    }
  }

  getMandatoryFilters(mandatory: boolean): ReportFilterField[] {
    return this.filters.filter((filter) => filter.display && filter.type && filter.mandatory === mandatory);
  }

  /** A name that the back office has no definition for can't be filled in, so it is never missed. */
  isMissing(control: string): boolean {
    const value = this.values[control];
    const isRequired = this.filters.some(
      ({ field, type, mandatory }) => field === control && mandatory && type,
    );
    return isRequired && (value === '' || (Array.isArray(value) && !value.length));
  }
}
