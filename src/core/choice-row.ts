/** A row of any picker. It may carry further fields of the caller's, which travel back unchanged. */
export interface ChoiceRow {
  /** "5" and 5 name the same row. */
  id: string | number;
  value: string;
  /** Second line in the list picker and the drill-down. */
  desc?: string;
  /** Second line in the dropdown. */
  data?: unknown;
  /** The tick in a multi choice; pickers write it on the caller's own rows. */
  selected?: boolean;
  /** The current one in a single choice. */
  checked?: boolean;
  disable?: boolean;
  /** The next level of the drill-down. */
  list?: ChoiceRow[] | '' | null;
}
