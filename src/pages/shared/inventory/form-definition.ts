import type { Flag, Id } from '../../../core/records/values.ts';
import type { DocumentLine, InventoryFolioType } from '../../../services/inventory/engine/records.ts';
import { isLive } from '../../../services/inventory/engine/values.ts';
import type { AnyTable, TotalRow } from './grid.ts';

interface Field {
  label: string;
  value(): string;
  disabled?(): boolean;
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
  left?(): void;
}

export interface CheckField {
  type: 'check';
  label: string;
  value(): boolean;
  set(isOn: boolean): unknown;
}

export type FormField = (DateField | PickField | TextField | CheckField) & { hidden?(): boolean };

/** A header or a line, by what a change of it leaves behind. */
export interface DocumentPart {
  status?: string;
  isvoid?: Flag;
  modified_datetime?: string | null;
}

/** All that sets the form of one kind of document apart. The page holds the record; the functions read it. */
export interface FormDefinition {
  headerfor: string;
  title: string;
  number(): string;
  /** Beside the number. */
  caption?: string;
  /** Empty for a new document. A stored one's lock is released when the form is left, in whatever way. */
  storedId(): Id;
  lockType: InventoryFolioType;
  /** The header, and behind it the lines, as they are on the form. */
  parts(): DocumentPart[];
  /** The same, as the back office holds them now. */
  reread(id: Id): Promise<DocumentPart[]>;
  fields: FormField[];
  tables: AnyTable[];
  /** In a panel beside the lines. */
  totals?: TotalRow[];
  /** At the start of the row of buttons. */
  buttons?: { label: string; icon: string; run(): unknown; hidden?(): boolean }[];
  /** What the header still lacks. Asked before the check for a line. */
  missing?(): string | undefined;
  /** Further checks and questions, after that one: false stops the save. */
  mayBeSaved?(): Promise<boolean> | boolean;
  /** Sends a copy, so that a refusal leaves the form as it was typed. Gives the document's id. */
  send(): Promise<Id>;
  /** Follows the message of a save whose request failed. */
  failureCode?: string;
  /** Without it there is no "Save & Print". */
  print?: (id: Id) => Promise<void>;
  /** Leaving asks first. */
  isChanged(): boolean;
  /** Except by Cancel. */
  cancelsUnasked?(): boolean;
  cancelTitle?: string;
  /** Opens the register again. */
  back(isSaved?: boolean): Promise<void>;
}

/** What tells two states of a stored document apart. */
export function stateOf(parts: DocumentPart[]): { status: string; marks: string } {
  const [header] = parts;
  const marks = parts.map((part) => [isLive(part), part.modified_datetime ?? '']);
  return { status: isLive(header) ? (header.status ?? '') : 'VOIDED', marks: JSON.stringify(marks) };
}

/** The usual `isChanged`: a stored document with a changed or removed line, or a new one with any item. */
export function linesChanged(storedId: Id, items: DocumentLine[], charges: DocumentLine[] = []): boolean {
  return storedId ? [...items, ...charges].some((line) => Number(line.updated ?? 0) !== 0) : items.length > 0;
}
