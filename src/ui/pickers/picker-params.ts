import type { ChoiceRow } from '../../core/choice-row.ts';

export interface SelectableParams<Row extends ChoiceRow = ChoiceRow> {
  /** Used in place: the result is made of these very objects. */
  data: Row[];
  title?: string;
  /** Off for a few choices that are always the same. */
  showSearchBar?: boolean;
  withDescription?: boolean;
  /** Offers to add a reason of `reasontype`, which comes back as a row of only `id` and `value`. */
  voidReasonRemark?: boolean;
  reasontype?: number;
}

export interface MultiSelectableParams<Row extends ChoiceRow = ChoiceRow> extends SelectableParams<Row> {
  showSelectAll?: boolean;
  /** Keeps the ticks that the rows arrive with. */
  defaultSelected?: boolean;
  saveCaption?: string;
  isSelectionMandatoryOnSave?: boolean;
}

export interface DropdownParams<Row extends ChoiceRow = ChoiceRow> {
  items?: Row[];
  showSearchBar?: boolean;
  /** The current choice. */
  selected?: Pick<ChoiceRow, 'id'> & Partial<ChoiceRow>;
  canMultiSelect?: boolean;
  showSelectAll?: boolean;
  /** Called after every change of a tick. */
  onSelected?: () => void;
}

/** What was chosen at one level of the drill-down. */
export type PathStep = Pick<ChoiceRow, 'id' | 'value'>;
