// Kitchen, captain's and checker's tickets, and labels: a page for each group or unit.
import { isOn } from '../../order/engine/amounts.ts';
import { NEW_LINE } from './format-helper.ts';
import { getItemsForLabelPrint, getLabelItemTag } from './label-items.ts';
import { PrintDataBuilder } from './print-data-builder.ts';
import { courseName, groupRows, NOT_AVAILABLE } from './print-records.ts';
import type { Sources } from './receipt.ts';
import { getReceiptItemTag } from './receipt-items.ts';
import { addExtraTag, GROUP_NAME, type SectionWriter, VOIDED } from './section-writer.ts';
import {
  hasRows,
  type Page,
  type Section,
  type TagMap,
  type TemplateSettings,
  textTags,
} from './template.ts';
import {
  getItemsForKot,
  type KotPrintItem,
  type PrintedRow,
  type RowState,
  type TicketKind,
} from './ticket-items.ts';

/** Before the name of what must not be cooked, where the template has no mark of its own for it. */
const VOID_MARK = 'VOID';
/**
 * A grouping that is not listed here leaves all items on one page called "All".
 */
const GROUP_FIELDS: Partial<
  Record<string, 'categoryunkid' | 'subcategoryunkid' | 'seat_no' | 'courseunkid' | 'itemid'>
> = {
  CATEGORY: 'categoryunkid',
  SUBCATEGORY: 'subcategoryunkid',
  SEAT: 'seat_no',
  COURSE: 'courseunkid',
  ITEM: 'itemid',
};

/** The names that a row may print. */
const NAMES: ('itemname' | 'alternate_name_print')[] = ['itemname', 'alternate_name_print'];

/** The items of one page, and what its header calls them. */
interface ItemPart {
  name: string;
  /**
   * The finished rows; empty if none of the items prints.
   */
  text: string;
}

/**
 * Picks the items first, and makes no page if there are none or the template has no rows for them.
 * Column heads and footer are written once and shared by the pages; only the top is written again
 * for each, because it holds the name of the group.
 */
export function generateTicket(sources: Sources, kind: TicketKind, isReprint: boolean): Page[] {
  const { records, template, layout, writer, order } = sources;
  const items = getItemsForKot(records, order.orderdata, template.deviceunkid, kind, isReprint);
  if (!items.length || !hasRows(layout.ITEMDETAIL)) return [];

  const { guestdata } = order;
  const builder = new PrintDataBuilder(records);
  const headerTags = {
    ...builder.getHeaderTags(guestdata, isReprint, kind === 'CAPTAIN'),
    ...textTags({ voidMessage: kind === 'CHECKERS' ? '' : records.caption('voidedTicket') }),
  };
  let header = layout.HEADER;
  // Each message is added to the header that already holds the one before, so the order of these
  // steps is the order on paper.
  if (hasRows(header) && guestdata.transferMessage) header = addExtraTag(header, 'transferMessage', 'left');
  if (hasRows(header) && guestdata.repeatMessage) header = addExtraTag(header, 'repeatMessage');
  if (hasRows(header) && guestdata.voidBy && kind !== 'CHECKERS') header = addExtraTag(header, 'voidMessage');
  const topOf = (name: string) =>
    framePart(writer, 'header_section', header, { ...headerTags, [GROUP_NAME]: [name, 'TXT'] });
  const columns = framePart(writer, 'header_detail', layout.DETAILHEADER, {});
  const footer = framePart(writer, 'footer_section', layout.FOOTER, builder.getFooterTags(guestdata));

  return itemParts(sources, items, kind)
    .filter(({ text }) => !writer.isHtml || text.trim())
    .map(({ name, text }) => writer.page(topOf(name) + columns + text + footer));
}

/**
 * Makes one page for each label. The top is shared, while the rows are written anew with the
 * label's place among all labels, such as 2 of 3.
 */
export function generateItemsLabel({ records, template, layout, writer, order }: Sources): Page[] {
  if (!hasRows(layout.ITEMDETAIL)) return [];
  const labels = getItemsForLabelPrint(order.orderdata, template.deviceunkid);
  const { repeatMessage } = order.guestdata;
  const section = repeatMessage ? addExtraTag(layout.ITEMDETAIL, 'repeatMessage') : layout.ITEMDETAIL;
  const headerTags = new PrintDataBuilder(records).getHeaderTags(order.guestdata);
  const top = framePart(writer, 'header_section', layout.HEADER, {
    ...headerTags,
    [GROUP_NAME]: ['', 'TXT'],
  });
  return labels.flatMap((label, index) => {
    const tags = {
      ...getLabelItemTag(records, label, index + 1, labels.length),
      ...textTags({ repeatMessage }),
    };
    const rows = writer.block('item_detail', section, writer.generateDetailSection(section, tags));
    return rows || !writer.isHtml ? [writer.page(top + rows)] : [];
  });
}

/** A text printer gets the header rows also where there are no others. */
function framePart(writer: SectionWriter, id: string, section: Section | undefined, tags: TagMap): string {
  // The block of an HTML page is given the tags as well, and a text printer has its header rows
  // written in front of the details instead.
  const details = writer.generateDetailSection(section, tags);
  if (writer.isHtml) return writer.block(id, section, details, tags);
  return writer.generateSectionHeader(section, undefined, tags) + details;
}

function itemParts(sources: Sources, items: KotPrintItem[], kind: TicketKind): ItemPart[] {
  const { layout, writer } = sources;
  const { groupingon = '', combinePrintOnGrouping } = writer.settings;
  // Looks at the items of all groups, because the headings are written once and used on every
  // page.
  const status = items.some(({ state }) => state === 'voided') ? VOIDED : '';
  const headings = writer.generateSectionHeader(layout.ITEMDETAIL, textTags({ item_status: status }));
  const listOf = (group: KotPrintItem[]) => {
    const rows = itemRows(sources, group, kind);
    // A group whose rows are all left out gets no headings either.
    return rows && headings + writer.wrap('item_detail', rows);
  };
  const field = GROUP_FIELDS[groupingon];
  if (!field) return [{ name: 'All', text: listOf(items) }];

  // Keys that are whole numbers come out in ascending order, before keys such as the one for "not
  // available", so pages follow the ids and not the order of the lines.
  const parts = Object.entries(groupRows(items, (item) => item[field])).map(([key, group]): ItemPart => {
    const [first] = group;
    // Here the page is named after the first item, with the symbol of its state, and has no group
    // header.
    if (field === 'itemid') {
      return { name: marked(first, symbolOf(first.state, writer.settings)).itemname, text: listOf(group) };
    }
    const name = groupName(sources, groupingon, key);
    const tags = textTags({
      course_name: first.course_name,
      categoryName: groupingon === 'CATEGORY' && key !== NOT_AVAILABLE ? name : '',
      subcategoryName: groupingon === 'SUBCATEGORY' ? name : '',
      seat_no: sources.order.guestdata.ordertype === 'DINEIN' ? first.seat_no : undefined,
    });
    return { name, text: writer.generateDetailSection(layout.GROUPHEADER, tags) + listOf(group) };
  });
  // There is a first part to take the name from, since a ticket without items ends before this
  // point.
  const combined = isOn(combinePrintOnGrouping) && field !== 'itemid';
  return combined ? [{ name: parts[0].name, text: parts.map(({ text }) => text).join('') }] : parts;
}

function groupName({ records }: Sources, grouping: string, key: string): string {
  // The key of a seat is its number and needs no lookup.
  if (grouping === 'SEAT' || key === NOT_AVAILABLE) return key;
  if (grouping === 'COURSE') return courseName(records, key);
  return records.read(grouping === 'CATEGORY' ? 'APP_category' : 'APP_subcategory')?.[key] ?? NOT_AVAILABLE;
}

function itemRows({ records, layout, writer }: Sources, items: KotPrintItem[], kind: TicketKind): string {
  const { checkerskot, strikeoutVoidedItems } = writer.settings;
  const strikesVoids = isOn(strikeoutVoidedItems) || isOn(checkerskot?.strikeoutVoidedItems);
  const checks = kind === 'CHECKERS' ? checkerskot : undefined;
  // Writes a row with the symbol of its state. A voided one is also written as if it were ordered,
  // and the two are compared: if the void adds no word, the row is written a third time with VOID
  // before its names. "Soup" against a bold "Soup" adds nothing and becomes "VOID Soup", while a
  // status column or a visible symbol is enough.
  const write = (section: Section | undefined, row: PrintedRow, state: RowState, names = NAMES) => {
    const options = { strike: strikesVoids && state === 'voided' };
    const rowsOf = (printed: PrintedRow, status = '') =>
      writer.generateDetailSection(section, getReceiptItemTag(records, printed, status), options);
    const asMarked = marked(row, symbolOf(state, writer.settings), names);
    if (state !== 'voided') return rowsOf(asMarked);
    const rows = rowsOf(asMarked, VOIDED);
    // The reason of the void is in both versions, so a reason alone does not count as telling.
    const ordered = wordsOf(rowsOf(row));
    const isTold = wordsOf(rows).some((word) => !ordered.includes(word));
    // Marks both names, whichever one the template prints, where the symbol of an item goes on the
    // main name only.
    return isTold ? rows : rowsOf(marked(row, VOID_MARK), VOIDED);
  };
  const rowsOf = (item: KotPrintItem, index: number): string => {
    const isOld = item.state === 'unchanged';
    // Left-out items still count for the serial number: if the first is hidden, the next one
    // prints as 2.
    if (!item.printonkot || (isOld && isOn(checks?.printOnlyNewModifiedVoidItems))) return '';
    // An old line with a void reason has no news, yet the checker must see it as voided and not as
    // food to wait for.
    const state = checks && isOld && item.void_reason ? 'voided' : item.state;
    const modifiers = item.modifier
      .filter((modifier) => modifier.printonkot)
      .map((modifier) => {
        // Copied before the marking, which changes this field and not the plain alternate name.
        const row = { ...modifier, alternate_name_print: modifier.alternate_name };
        // A voided modifier is marked on a live item too; any other takes the state of its item.
        return write(layout.MODIFIERITEMDETAIL, row, modifier.isVoided ? 'voided' : state);
      });
    return (
      write(layout.ITEMDETAIL, { ...item, srno: index + 1 }, state, ['itemname']) +
      (item.modifier.length ? writer.generateSectionHeader(layout.MODIFIERITEMDETAIL) : '') +
      modifiers.join('')
    );
  };
  return items.map(rowsOf).join('');
}

/**
 * Tags become blanks so that words of neighbouring cells don't run together, and styling inside a
 * tag is not taken for a word.
 */
const wordsOf = (rows: string) =>
  rows
    .replaceAll(NEW_LINE, ' ')
    .replace(/<[^>]*>/g, ' ')
    .split(/\s+/);

/**
 * Unchanged and reprinted rows have no symbol, and what was added to an earlier line takes the one
 * for modified items.
 */
function symbolOf(state: RowState, { checkerskot }: TemplateSettings): string | undefined {
  if (state === 'voided') return checkerskot?.symbols?.voidedItemSymbol;
  if (state === 'new') return checkerskot?.symbols?.newItemSymbol;
  return state === 'added' ? checkerskot?.symbols?.modifiedItemSymbol : undefined;
}

/**
 * Returns the row itself for a blank mark and a copy otherwise, so the caller can still write the
 * unmarked row. An empty name stays empty, or the mark would stand there alone.
 */
function marked(row: PrintedRow, mark = '', names = NAMES): PrintedRow {
  if (!mark.trim()) return row;
  const changed = names.filter((name) => row[name]).map((name) => [name, `${mark} ${row[name]}`]);
  return { ...row, ...(Object.fromEntries(changed) as Partial<PrintedRow>) };
}
