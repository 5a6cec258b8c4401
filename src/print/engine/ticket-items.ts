// Which lines a kitchen, captain's or checker's ticket holds, and how many of each.
import type { Id, Numeric } from '../../core/records/values.ts';
import { isOn, num, round4, sameId } from '../../order/engine/amounts.ts';
import { divisorOf, isLive, isVoided } from '../../order/engine/line-facts.ts';
import type { Flag, ModifierLine, OrderItemLine, SoldLine } from '../../order/engine/order-record.ts';
import { courseName, modifierGroupName, type PrintRecords, reasonName } from './print-records.ts';

export const ItemFlag = { unchanged: -2, voided: -1, new: 0, added: 1, reprinted: 2 } as const;
export type ItemFlag = (typeof ItemFlag)[keyof typeof ItemFlag];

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
  flag: ItemFlag;
  printonkot: boolean;
  itemid: Id;
  categoryunkid?: Id | null;
  subcategoryunkid?: Id | null;
  modifier: KotPrintModifier[];
}

/** What a ticket says of a line. `units` are not yet divided by the line's divisor. */
interface News {
  flag: ItemFlag;
  units: number;
}

export const isHeld = (line: SoldLine): boolean => isOn(line.hold) || isOn(line.holdcourse);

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

/** What the kitchen has not been told of a line. */
function newsOf(line: OrderItemLine): News | undefined {
  const [quantity, added] = [num(line.quantity), num(line.difference)];
  if (line.canPrintVoidKOT || line.addFlag === -1) return { flag: ItemFlag.voided, units: quantity };
  if (line.addFlag === 0) return { flag: ItemFlag.new, units: quantity };
  return line.addFlag === 1 && added > 0 ? { flag: ItemFlag.added, units: added } : undefined;
}

/** The same for a modifier that has a ticket of its own. */
function modifierNews(modifier: ModifierLine, line: OrderItemLine): News | undefined {
  const [chosen, quantity] = [num(modifier.quantity), num(line.quantity)];
  const ofLine = newsOf(line);
  const voided = { flag: ItemFlag.voided, units: chosen * quantity };
  if (!isLive(modifier)) {
    // One that went with its line has no void time of its own.
    const wentWithLine = ofLine?.flag === ItemFlag.voided && !modifier.voidtime;
    return wentWithLine || (modifier.updated !== 0 && isOn(modifier.printed)) ? voided : undefined;
  }
  if (ofLine?.flag === ItemFlag.voided) return voided;
  const onTicket = ofLine?.units ?? 0;
  const before = num(modifier.oldquantity ?? (modifier.foliodetailunkid ? chosen : 0));
  const units = chosen * onTicket + (chosen - before) * (quantity - onTicket);
  return units > 0 ? { flag: ofLine?.flag ?? ItemFlag.added, units } : undefined;
}

/** The rows of the ticket for one place, such as the kitchen. A checker's ticket has those of every place. */
export function getItemsForKot(
  records: PrintRecords,
  lines: readonly OrderItemLine[],
  deviceId: Id | undefined,
  kind: TicketKind,
  isReprint = false,
): KotPrintItem[] {
  const row = (sold: OrderItemLine | ModifierLine, line: OrderItemLine, news: News | undefined) =>
    news ? [ticketRow(records, sold, line, isReprint ? reprinted(sold, news) : news)] : [];

  if (kind === 'CHECKERS') {
    const listed = lines.filter((line) => isOn(line.printon_kot));
    if (!listed.some(newsOf)) return [];
    return listed.flatMap((line) =>
      row(line, line, newsOf(line) ?? { flag: ItemFlag.unchanged, units: num(line.quantity) }),
    );
  }
  const goesHere = (sold: OrderItemLine | ModifierLine) =>
    sameId(sold.kotunkid, deviceId ?? '') && isOn(sold.printon_kot) && !isHeld(sold);
  return lines.flatMap((line) => {
    if (isHeld(line)) return [];
    if (kind === 'CAPTAIN')
      return sameId(line.captain_deviceunkid, deviceId ?? '') ? row(line, line, newsOf(line)) : [];
    if (goesHere(line)) return row(line, line, newsOf(line));
    return line.modifier
      .filter((modifier) => goesHere(modifier) && isOn(modifier.print_separate_kot))
      .flatMap((modifier) => row(modifier, line, modifierNews(modifier, line)));
  });
}

function reprinted(sold: SoldLine, { flag, units }: News): News {
  return { flag: flag === ItemFlag.voided || isVoided(sold) ? ItemFlag.voided : ItemFlag.reprinted, units };
}

/** `sold` is `line` itself, or one of its modifiers. */
function ticketRow(
  records: PrintRecords,
  sold: OrderItemLine | ModifierLine,
  line: OrderItemLine,
  { flag, units }: News,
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
    isVoided: isVoided(modifier) || isVoided(line) || flag === ItemFlag.voided,
    printonkot: isOn(modifier.printon_kot),
    void_reason: reasonName(records, modifier.reason || line.reason),
    modifiergroupname: modifierGroupName(records, modifier.modifiergroupunkid),
  });
  return {
    srno: 0,
    ...namesOf(sold),
    ...ofCourse,
    ...counted(units),
    flag,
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
