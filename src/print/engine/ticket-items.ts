// Which lines a kitchen, captain's or checker's ticket holds, and how many of each.
import type { Id, Numeric } from '../../core/records/values.ts';
import { isOn, num, round4, sameId } from '../../order/engine/amounts.ts';
import { isHeld, type News, newsOf } from '../../order/engine/kitchen.ts';
import { divisorOf, isLive, isVoided } from '../../order/engine/line-facts.ts';
import type { Flag, ModifierLine, OrderItemLine, SoldLine } from '../../order/engine/order-record.ts';
import { courseName, modifierGroupName, type PrintRecords, reasonName } from './print-records.ts';

/** What a row says of its line. */
export type RowState = News['kind'] | 'unchanged' | 'reprinted';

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
function modifierNews(modifier: ModifierLine, line: OrderItemLine): News | undefined {
  const [chosen, quantity] = [num(modifier.quantity), num(line.quantity)];
  const ofLine = newsOf(line);
  const isVoidedNow = !isLive(modifier) && modifier.updated !== 0 && isOn(modifier.printed);
  if (ofLine?.kind === 'voided') {
    // One that was voided before its line has a void time of its own.
    const wentWithLine = isLive(modifier) || !modifier.voidtime || isVoidedNow;
    return wentWithLine ? { kind: 'voided', units: chosen * ofLine.units } : undefined;
  }
  const onTicket = ofLine?.units ?? 0;
  const told = quantity - onTicket;
  if (!isLive(modifier))
    return isVoidedNow && told > 0 ? { kind: 'voided', units: chosen * told } : undefined;
  // One that was held by itself and is fired now has its quantity as its difference.
  const saved = num(modifier.oldquantity ?? (modifier.foliodetailunkid ? chosen : 0));
  const before = modifier.difference ? 0 : saved;
  const units = chosen * onTicket + (chosen - before) * told;
  return units > 0 ? { kind: ofLine?.kind ?? 'added', units } : undefined;
}

/** The rows of the ticket for one place, such as the kitchen. A checker's ticket has those of every place. */
export function getItemsForKot(
  records: PrintRecords,
  lines: readonly OrderItemLine[],
  deviceId: Id | undefined,
  kind: TicketKind,
  isReprint = false,
): KotPrintItem[] {
  const row = (sold: OrderItemLine | ModifierLine, line: OrderItemLine, news = newsOf(line)) =>
    news ? [ticketRow(records, sold, line, isReprint ? reprintOf(sold, news) : [news.kind, news.units])] : [];

  if (kind === 'CHECKERS') {
    const listed = lines.filter((line) => isOn(line.printon_kot));
    if (!listed.some(newsOf)) return [];
    return listed.flatMap((line) =>
      newsOf(line) ? row(line, line) : [ticketRow(records, line, line, ['unchanged', num(line.quantity)])],
    );
  }
  const goesHere = (sold: OrderItemLine | ModifierLine) =>
    sameId(sold.kotunkid, deviceId ?? '') && isOn(sold.printon_kot) && !isHeld(sold);
  return lines.flatMap((line) => {
    if (isHeld(line)) return [];
    if (kind === 'CAPTAIN') return sameId(line.captain_deviceunkid, deviceId ?? '') ? row(line, line) : [];
    if (goesHere(line)) return row(line, line);
    return line.modifier
      .filter((modifier) => goesHere(modifier) && isOn(modifier.print_separate_kot))
      .flatMap((modifier) => {
        const news = modifierNews(modifier, line);
        return news ? row(modifier, line, news) : [];
      });
  });
}

function reprintOf(sold: SoldLine, { kind, units }: News): [RowState, number] {
  return [kind === 'voided' || isVoided(sold) ? 'voided' : 'reprinted', units];
}

/** `sold` is `line` itself, or one of its modifiers. */
function ticketRow(
  records: PrintRecords,
  sold: OrderItemLine | ModifierLine,
  line: OrderItemLine,
  [state, units]: [RowState, number],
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
