import type { ChoiceRow } from '../../../core/choice-row.ts';
import type { Id } from '../../../core/records/values.ts';
import type { DocumentLine, InventoryFolioType } from '../../../services/inventory/engine/records.ts';
import type { AnyTable, TotalRow } from './grid.ts';
import type { DocumentList, RegisterFilters } from './register-definition.ts';

interface Field {
  label: string;
  value(): string;
  disabled?(): boolean;
  /** What to tell the user while it lacks a value that the document must have. It is marked as mandatory. */
  lacks?(): string | undefined;
}

/** "2024-03-05". A change is followed by the warning about stock of other days, unless `quiet`. */
export interface DateField extends Field {
  type: 'date';
  /** False, now or later, leaves the warning out this once. */
  set(day: string): unknown;
  /** The working date is the latest day on offer, or with this the earliest. */
  ahead?: boolean;
  quiet?: boolean;
}

export interface PickField extends Field {
  type: 'pick';
  placeholder?: string;
  open(tap: Event): unknown;
}

export interface TextField extends Field {
  type: 'text';
  lines?: number;
  set(text: string): void;
  /** `byTap` on a button: a message on top of it would swallow that tap. */
  left?(byTap: boolean): void;
}

export interface CheckField {
  type: 'check';
  label: string;
  value(): boolean;
  set(isOn: boolean): unknown;
}

export type FormField = (DateField | PickField | TextField | CheckField) & { hidden?(): boolean };

/** All that sets the form of one kind of document apart. The page holds the record; the functions read it. */
export interface FormDefinition {
  headerfor: string;
  title: string;
  number(): string;
  /** Beside the number. */
  caption?: string;
  /** Empty for a new document. */
  storedId(): Id;
  /** Released when the form is left, in whatever way: the stored document's lock, unless `holds` names another. */
  lockType: InventoryFolioType;
  holds?(): { id: Id; type: InventoryFolioType };
  /** The whole document, as it is on the form. */
  record(): object;
  /** The same, as the back office holds it now. */
  reread(id: Id): Promise<object>;
  fields: FormField[];
  tables: AnyTable[];
  /** In a panel beside the lines. */
  totals?: TotalRow[];
  /** At the start of the row of buttons. */
  buttons?: { label: string; icon: string; run(): unknown; hidden?(): boolean }[];
  /** What is wrong with the document, beside what a field lacks. Asked before the check for a line. */
  missing?(): string | undefined;
  /** Further checks and questions, after that one: false stops the save. */
  mayBeSaved?(): Promise<boolean> | boolean;
  /**
   * After a save without an answer the document is looked for in the register's list, among those with the same party
   * and total. A list without totals has none here.
   */
  list: DocumentList;
  party?(): ChoiceRow;
  total?(): number;
  /** `mayBeSaved` names such documents itself. */
  isWatched?(): boolean;
  /** Sends a copy, so that a refusal leaves the form as it was typed. Gives the document's id. */
  send(): Promise<Id>;
  /** Follows the message of a save whose request failed. */
  failureCode?: string;
  /** Without it there is no "Save & Print". */
  print?: (id: Id) => Promise<void>;
  /** Cancel asks first. Other ways out ask after any change. */
  isChanged(): boolean;
  /** Except by Cancel. */
  cancelsUnasked?(): boolean;
  cancelTitle?: string;
  /** Opens the register again, after a save with the document in sight (`filtersFor`). */
  back(saved?: RegisterFilters): Promise<void>;
}

/** The register's filters, taken to the document that was saved. */
export const filtersFor = (
  saved?: RegisterFilters,
  filters?: RegisterFilters,
): RegisterFilters | undefined => (saved ? { ...filters, ...saved } : filters);

/** The usual `isChanged`: a stored document with a changed or removed line, or a new one with any item. */
export function linesChanged(storedId: Id, items: DocumentLine[], charges: DocumentLine[] = []): boolean {
  return storedId ? [...items, ...charges].some((line) => Number(line.updated ?? 0) !== 0) : items.length > 0;
}
