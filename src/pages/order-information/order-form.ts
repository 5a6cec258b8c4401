import { text } from '../../core/texts/text.ts';
import type { OrderHeader } from '../../order/engine/order-record.ts';
import { PROBLEM_TEXTS } from './order-information.captions.ts';
import {
  type Field,
  type FormSettings,
  type FormValues,
  GUEST_FIELDS,
  headerWith,
  isField,
  isFieldMandatory,
  leadingProblem,
  type Problems,
  shownFields,
  validateFields,
  valueOf,
  valuesOf,
} from './order-information.rules.ts';

/** What has been entered for an order's header and what is wrong with it. The header handed in stays as it is. */
export class OrderForm {
  readonly header: OrderHeader;
  readonly settings: FormSettings;
  readonly values: FormValues;
  readonly shown: Set<Field>;
  /** The shown fields of the guest section. */
  guestFields: Field[] = [];

  private problems: Problems = {};
  private wasRefused = false;

  constructor(header: OrderHeader, settings: FormSettings) {
    this.header = { ...header };
    this.settings = settings;
    this.values = valuesOf(header);
    this.shown = shownFields(settings);
    this.show([]);
  }

  /** Takes the members that the header has, and ignores the others. */
  patch(changes: object): void {
    for (const [name, value] of Object.entries(changes) as [string, string | number | null | undefined][]) {
      if (isField(name)) this.values[name] = valueOf(name, value);
      else if (Object.hasOwn(this.header, name)) Object.assign(this.header, { [name]: value });
    }
    this.problems = validateFields(this.values, this.settings);
  }

  isMandatory(field: Field): boolean {
    return isFieldMandatory(field, this.values, this.settings);
  }

  /** Empty until a save was refused, but for a number that no further digit can mend. */
  problemText(field: Field): string {
    const problem = this.problems[field];
    const isTold = this.wasRefused || problem === 'paxTooHigh' || problem === 'minutes';
    return problem && isTold ? text(PROBLEM_TEXTS[problem]) : '';
  }

  /** Marks what is wrong. A hidden field that blocks the save appears: otherwise nobody could mend it. */
  validate() {
    this.problems = validateFields(this.values, this.settings);
    const invalid = Object.keys(this.problems) as Field[];
    this.wasRefused ||= invalid.length > 0;
    this.show(invalid);
    return { isValid: invalid.length === 0, leading: leadingProblem(this.problems) };
  }

  toHeader(): OrderHeader {
    return headerWith(this.header, this.values);
  }

  private show(fields: Field[]): void {
    for (const field of fields) this.shown.add(field);
    this.guestFields = GUEST_FIELDS.filter((field) => this.shown.has(field));
  }
}
