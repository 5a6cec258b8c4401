// A print template as the back office designs it, and the values that fill its tags.
import type { Flag, Id, JsonText, Numeric } from '../../core/records/values.ts';

export interface PrintTemplate {
  template_name?: string;
  /** "KOT", "CAPTAIN", "CHECKERSKOT", "CHECKERS" or "LABEL"; anything else prints as a receipt. */
  type?: string;
  /** The `Layout`. */
  jsondata: JsonText;
  /** Copies. */
  printingcounter?: Numeric;
  /** Receipts: "1" by category, "2" by subcategory. */
  groupitemby?: Numeric;
  settings?: TemplateSettings;
  /** Set for each print: the place whose items a ticket holds. */
  deviceunkid?: Id;
}

export interface TemplateSettings {
  /** Percent of the paper. */
  paddingleft?: Numeric;
  paddingright?: Numeric;
  condensed_printing?: Flag;
  /** Tickets: "CATEGORY", "SUBCATEGORY", "SEAT", "COURSE" or "ITEM"; anything else is one list. */
  groupingon?: string;
  combinePrintOnGrouping?: Flag;
  coursewisesorting?: Flag;
  strikeoutVoidedItems?: Flag;
  checkerskot?: {
    symbols?: { newItemSymbol?: string; modifiedItemSymbol?: string; voidedItemSymbol?: string };
    strikeoutVoidedItems?: Flag;
    printOnlyNewModifiedVoidItems?: Flag;
  };

  // Set for each print, from the device
  printStyle?: 'HTML' | 'TEXT';
  maxChar?: number;
  printCopy?: number;
  connectiontype?: string;
  inch?: Numeric | false;
}

export type SectionName =
  | 'HEADER'
  | 'DETAILHEADER'
  | 'GROUPHEADER'
  | 'ITEMDETAIL'
  | 'MODIFIERITEMDETAIL'
  | 'GROUPFOOTER'
  | 'EXTRACHARGE'
  | 'DETAILFOOTER'
  | 'DISCOUNTDETAIL'
  | 'TAXDETAIL'
  | 'PAYMENTDETAIL'
  | 'FOOTER';

/** A receipt prints its sections in the order of these keys. */
export type Layout = Partial<Record<SectionName, Section>>;

export interface Section {
  /** How the section's summary lines are formed; empty: by name or type. */
  bifarcationtype?: string;
  rows?: Row[];
}

export interface Row {
  /** "Line", in any letter case, makes it a rule. */
  name: string;
  columns: Cell[];
  /** Prints once, ahead of what the section repeats, and fills no tags. */
  setAsHeader?: Flag | boolean;
  spacing?: Numeric;
  displayOnlyForVoidedItems?: boolean;
  /** Where present, the row prints only in a receipt's header; if true, only after `regularPrint` prints. */
  duplicatePrintSetting?: boolean;
  regularPrint?: Numeric;
  SuppressBlank?: boolean;
}

export type CellStyle = Partial<
  Record<'color' | 'align' | 'font' | 'width' | 'fontSize' | 'fontStyle' | 'fontWeight', string>
>;

export interface Cell {
  /** Literal text and `{tags}`. */
  value: string;
  style?: CellStyle;
  SuppressBlank?: boolean;
  exchangecurrency?: Id;
  hidesign?: boolean;
  taxid?: Id;
  taxrate?: Numeric;
  formula?: string;
  /** The script of its digits. */
  exchangeamtwithlang?: string;
}

/** A text with one part in bold. */
export type Emphasis = [before: string, bold: string, after: string];

export interface TaxAmount {
  taxunkid: Id;
  tax_rate: number;
  tax_values: number;
}

/** What is drawn in place of an image tag. */
export type Code = { qr: string } | { barcode: string };

export type TagValue =
  | [value: Numeric | Emphasis | null | undefined, kind: 'TXT']
  | [value: Numeric | null | undefined, kind: 'CUR' | 'AMT' | 'PER' | 'NUM']
  /** One amount, written with its sign in whatever form. */
  | [value: Numeric | undefined, kind: 'SIGNED']
  | [value: TaxAmount[], kind: 'TAX']
  | [value: { itemname: string }[], kind: 'ARR']
  | [operands: Record<string, number>, kind: 'FORMULA']
  | [value: Code | undefined, kind: 'IMG'];

/** By the whole tag, braces included. */
export type TagMap = Partial<Record<string, TagValue>>;

/** An HTML document, or the lines of a text printer. */
export type Page = string | string[];

/** A receipt is one page, tickets and labels are a list of them. Empty: nothing to print. */
export type Rendering = Page | Page[];

export const hasRows = (section: Section | undefined): section is Section & { rows: Row[] } =>
  !!section?.rows?.length;

export const isLine = (row: Row | undefined): boolean => row?.name?.toLowerCase() === 'line';

/** Makes a map of text tags from their names without braces. */
export function textTags(values: Record<string, Numeric | Emphasis | null | undefined>): TagMap {
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [`{${name}}`, [value, 'TXT']]));
}

/** Makes a map of amount tags from their names without braces. */
export function amountTags(values: Record<string, number | undefined>, kind: 'AMT' | 'CUR' = 'AMT'): TagMap {
  return Object.fromEntries(Object.entries(values).map(([name, value]) => [`{${name}}`, [value, kind]]));
}
