import type { ChoiceRow } from '../../core/choice-row.ts';
import type { Flag, Id, Numeric } from '../../core/records/values.ts';

/** Label name to "group.key" of the language pack, or to a literal text. */
export type ReportLabels = Record<string, Numeric | undefined>;

export interface ReportRequestInfo {
  languageJson: ReportLabels;
  /** The layout's name in the back office's report engine. */
  mrt: string;
  api: string;
}

export interface ReportDefinition extends ReportRequestInfo {
  /** The report id, which keys every rule about a report. */
  privilege: string;
  reportname: string;
  mandatory_filter?: string[];
  filter?: string[];
  viewOption?: string[];
  /** Its kind, for spreadsheets and template files. */
  action: string;
  /** Outlet types, with commas. */
  outletType?: string;
  crtColumns?: ReportColumnDefinition[];
  lineformat?: unknown;
  /** Missing in the rows of saved templates, which have the last two. */
  isFavourite?: Flag;
  activeId: Id;
  isShow?: Flag;
  templetname?: string;
  templateunkid?: Id;
}

export type CustomReportRow = Pick<
  ReportDefinition,
  'reportname' | 'templetname' | 'privilege' | 'action' | 'isShow' | 'activeId' | 'templateunkid'
>;

export interface ReportGroup<Row = ReportDefinition> {
  key: string;
  groupname: string;
  isShow: Flag;
  list: Row[];
}

export const CUSTOM_GROUP = 'CustomReport';

export interface ReportFilterField {
  field: string;
  type?: 'date' | 'dropdown' | 'multiDropdown' | 'checkbox' | 'search';
  /** Names a dropdown's picker. */
  function?: string;
  label?: string;
  /** The placeholder. */
  value?: string;
  /** Keys of the pack's `report` group, for `label` and `value`. */
  languagelabel?: string;
  valuelabel?: string;
  mandatory: boolean;
  display?: boolean | Flag;
}

/** Days are texts like "2024-03-05"; a choice not yet made is the empty text. */
export type FilterValue = string | boolean | ChoiceRow | ChoiceRow[];
/** A filter that is switched off has no entry. */
export type FilterValues = Partial<Record<string, FilterValue>>;

/** What a report prints above and below its figures. */
export interface ReportCommonFilter {
  fData: string;
  tDec: string;
  comName: string;
  printBy: string;
  summaryof: string;
}

export type Alignment = 'Left' | 'Center' | 'Right';

interface ColumnLook {
  columnname: string;
  caption: string;
  /** 1 small, 2 medium, else large. */
  width: Numeric;
  align: Alignment;
  /** These three mean something to the back office only. */
  text_format?: unknown;
  columnvalue?: unknown;
  formula?: unknown;
}

/** Bits of `column_type` (what is allowed) and of `default_value` (how a new template starts). */
export const ColumnBit = { shown: 1, group: 2, total: 4 } as const;

export interface ReportColumnDefinition extends ColumnLook {
  column_type: Numeric;
  default_value: Numeric;
}

export interface TemplateColumn extends ColumnLook {
  hasgroup?: boolean;
  hastotal?: boolean;
  hassummary?: 'group' | 'total';
}

/** A column in the editor; `data` names what it shows. */
export interface TemplateColumnRow extends Omit<TemplateColumn, 'hassummary'> {
  data: string;
  hassummary_group?: boolean;
  hassummary_total?: boolean;
}

export interface ColumnChoice extends ChoiceRow {
  row: TemplateColumnRow;
}

export interface ReportTemplateConfig {
  page_setting?: { orientation: 'Portrait' | 'Landscape'; totalwidth: number; lineformat?: unknown };
  columns: TemplateColumn[];
  template_name?: string;
}

/** Its `reportconfig` travels as JSON text. */
export interface ReportTemplate<Config = ReportTemplateConfig> {
  templateunkid: Id;
  name: string;
  reportconfig: Config;
  isdefault?: Flag | boolean;
}

/** The id of a report's own layout. */
export const BUILT_IN_TEMPLATE = '0';

export interface TemplateSaveRequest {
  action: 'ADD' | 'UPDATE' | 'DELETE';
  index?: string;
  templateunkid?: Id;
  name?: string;
  privilegeunkid?: string;
  reportconfig?: string;
  reportName?: string;
}
