// Which lines a kitchen, captain's or checker's ticket holds, and how many of each.
import type { Id, Numeric } from '../../core/records/values.ts';
import { isOn, num, round4, sameId } from '../../order/engine/amounts.ts';
import { isHeld, newsOf, type NewsKind } from '../../order/engine/kitchen.ts';
import { divisorOf, isLive, isVoided } from '../../order/engine/line-facts.ts';
import type { Flag, ModifierLine, OrderItemLine, SoldLine } from '../../order/engine/order-record.ts';
import { courseName, modifierGroupName, type PrintRecords, reasonName } from './print-records.ts';

/** In front of a dish that the kitchen has already, with another remark or other toppings. */
export const CHANGED = '[ Changed ]';

/** What a row says of its line. */
export type RowState = NewsKind | 'unchanged' | 'reprinted';

export type TicketKind = 'KOT' | 'CAPTAIN' | 'CHECKERS';

/** What every printed row of an item or a modifier has. */
export interface PrintedRow {
  srno: number;
  itemname: string;
  alternate_name: string;
  alternate_name_print: string;
  quantity: number;
  quantity_print: Numeric;
  seat_no?: number;
  courseunkid: Id;
  course_name: string;
  void_reason: string;
  remark?: string;
  modifiergroupname?: string;
}

export interface KotPrintModifier extends PrintedRow {
  isVoided: boolean;
  printonkot: boolean;
}

export interface KotPrintItem extends PrintedRow {
  state: RowState;
  printonkot: boolean;
  itemid: Id;
  categoryunkid?: Id | null;
  subcategoryunkid?: Id | null;
  modifier: KotPrintModifier[];
}

interface RowNews {
  state: RowState;
  units: number;
}

/** 3 of a line that is split in 2 are "3/2". */
export function printQty2String(quantity: Numeric, divisor: Numeric, soldByWeight?: Flag): Numeric {
  const [units, parts] = [round4(num(quantity)), num(divisor)];
  if (parts <= 1 || isOn(soldByWeight)) return units;
  return units % parts === 0 ? units / parts : `${units}/${parts}`;
}

/** The names of a line; a modifier's choice word goes in front: "[ Extra ]Cheese". */
export function namesOf(line: SoldLine, word = '') {
  const prefix = word ? `[ ${word} ]` : '';
  return {
    itemname: prefix + line.product_name,
    alternate_name: prefix + (line.alternate_name ?? ''),
    alternate_name_print: prefix + (line.alternate_name_print ?? ''),
  };
}

/** The news of a modifier that has a ticket of its own. */
function modifierNews(modifier: ModifierLine, line: OrderItemLine): RowNews[] {
  const [chosen, quantity] = [num(modifier.quantity), num(line.quantity)];
  const ofLine = newsOf(line).find(({ kind }) => kind !== 'changed');
  const row = (state: RowState, units: number): RowNews[] => (units > 0 ? [{ state, units }] : []);
  if (ofLine?.kind === 'voided') {
    // One that was voided by itself has a void time, and was told then.
    const wentBefore = !isLive(modifier) && modifier.voidtime && !isVoidedNow(modifier);
    return wentBefore ? [] : row('voided', chosen * ofLine.units);
  }
  const onTicket = ofLine?.units ?? 0;
  const told = quantity - onTicket;
  if (!isLive(modifier)) return isVoidedNow(modifier) ? row('voided', chosen * told) : [];
  // One that was held by itself and is fired now has its quantity as its difference.
  const saved = num(modifier.oldquantity ?? (modifier.foliodetailunkid ? chosen : 0));
  const before = modifier.difference ? 0 : saved;
  return row(ofLine?.kind ?? 'added', chosen * onTicket + (chosen - before) * told);
}

const isVoidedNow = ({ updated, printed }: ModifierLine) => updated !== 0 && isOn(printed);

/** The rows of the ticket for one place, such as the kitchen. A checker's ticket has those of every place. */
export function getItemsForKot(
  records: PrintRecords,
  lines: readonly OrderItemLine[],
  deviceId: Id | undefined,
  kind: TicketKind,
  isReprint = false,
): KotPrintItem[] {
  const rows = (sold: OrderItemLine | ModifierLine, line: OrderItemLine, news: RowNews[]) =>
    news.map((one) => ticketRow(records, sold, line, isReprint ? reprinted(sold, one) : one));
  const rowsOf = (line: OrderItemLine, news = rowNewsOf(line)) => rows(line, line, news);

  if (kind === 'CHECKERS') {
    const listed = lines.filter((line) => isOn(line.printon_kot));
    if (!listed.some((line) => newsOf(line).length)) return [];
    const unchanged = (line: OrderItemLine): RowNews[] => [{ state: 'unchanged', units: num(line.quantity) }];
    return listed.flatMap((line) => rowsOf(line, newsOf(line).length ? undefined : unchanged(line)));
  }
  const goesHere = (sold: OrderItemLine | ModifierLine) =>
    sameId(sold.kotunkid, deviceId ?? '') && isOn(sold.printon_kot) && !isHeld(sold);
  return lines.flatMap((line) => {
    if (isHeld(line)) return [];
    if (kind === 'CAPTAIN') return sameId(line.captain_deviceunkid, deviceId ?? '') ? rowsOf(line) : [];
    if (goesHere(line)) return rowsOf(line);
    return line.modifier
      .filter((modifier) => goesHere(modifier) && isOn(modifier.print_separate_kot))
      .flatMap((modifier) => rows(modifier, line, modifierNews(modifier, line)));
  });
}

const rowNewsOf = (line: OrderItemLine): RowNews[] =>
  newsOf(line).map(({ kind, units }) => ({ state: kind, units }));

function reprinted(sold: SoldLine, { state, units }: RowNews): RowNews {
  if (state === 'changed') return { state, units };
  return { state: state === 'voided' || isVoided(sold) ? 'voided' : 'reprinted', units };
}

/** `sold` is `line` itself, or one of its modifiers. */
function ticketRow(
  records: PrintRecords,
  sold: OrderItemLine | ModifierLine,
  line: OrderItemLine,
  { state, units }: RowNews,
): KotPrintItem {
  const divisor = divisorOf(line);
  const isItem = sold === line;
  const ofCourse = {
    courseunkid: sold.courseunkid ?? '',
    course_name: courseName(records, sold.courseunkid),
  };
  const counted = (count: number) => ({
    quantity: count / divisor,
    quantity_print: printQty2String(count, divisor, line.soldbyweight),
  });
  const modifierRow = (modifier: ModifierLine, index: number): KotPrintModifier => ({
    srno: index + 1,
    ...namesOf(modifier, modifier.short_name),
    ...ofCourse,
    ...counted(num(modifier.quantity) * units),
    ...(!isOn(modifier.print_qty_on_kot) && { quantity_print: '' }),
    seat_no: line.pax,
    isVoided: isVoided(modifier) || isVoided(line) || state === 'voided',
    printonkot: isOn(modifier.printon_kot),
    void_reason: reasonName(records, modifier.reason || line.reason),
    modifiergroupname: modifierGroupName(records, modifier.modifiergroupunkid),
  });
  return {
    srno: 0,
    ...namesOf(sold),
    ...ofCourse,
    ...counted(units),
    state,
    remark: isItem ? line.remark : '',
    printonkot: isOn(sold.printon_kot),
    seat_no: line.pax,
    itemid: sold.productunkid,
    categoryunkid: sold.categoryunkid,
    subcategoryunkid: sold.subcategoryunkid,
    void_reason: reasonName(records, line.reason || sold.reason),
    modifiergroupname:
      'modifiergroupunkid' in sold ? modifierGroupName(records, sold.modifiergroupunkid) : '',
    modifier: isItem ? line.modifier.map(modifierRow) : [],
  };
}
