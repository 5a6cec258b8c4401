/*
 * Turns an order into a finished page by going through the sections of the layout in their own
 * order. Each section gets its tag maps from the builder, the summaries or the item rows, and the
 * writer fills the template with them. Held lines are settled once at the start, so that items,
 * totals and taxes all see the same order. A single builder serves the whole page and carries what
 * the header and totals gathered to the footer, so those sections have to come first.
 */
import { num } from '../../order/engine/amounts.ts';
import { getGroupFooterTags } from './bill-totals.ts';
import { PrintDataBuilder } from './print-data-builder.ts';
import { groupRows, NOT_AVAILABLE, type PrintedOrder, type PrintRecords } from './print-records.ts';
import {
  asBilled,
  getItemsForReceipt,
  getReceiptItemTag,
  type ReceiptPrintItem,
  standing,
} from './receipt-items.ts';
import { addExtraTag, type SectionWriter } from './section-writer.ts';
import * as summaries from './summaries.ts';
import {
  hasRows,
  type Layout,
  type Page,
  type PrintTemplate,
  type Section,
  type TagMap,
  textTags,
} from './template.ts';

/** What one document is made from. */
export interface Sources {
  records: PrintRecords;
  template: PrintTemplate;
  layout: Layout;
  writer: SectionWriter;
  order: PrintedOrder;
}

/** A dine-in bill lists the highest seat first. */
export function inBillOrder(items: ReceiptPrintItem[], { guestdata }: PrintedOrder): ReceiptPrintItem[] {
  // Sorting works in place, so a copy is sorted. Items of the same seat keep the order in which
  // they were taken.
  return guestdata.ordertype === 'DINEIN'
    ? [...items].sort((a, b) => num(b.seat_no) - num(a.seat_no))
    : items;
}

/** A receipt or a guest check. */
export function generateReceipt(given: Sources): Page {
  // Must come before any section is made: otherwise the item rows and the totals could disagree
  // about what is held.
  const sources = { ...given, order: asBilled(given.order) };
  const builder = new PrintDataBuilder(sources.records);
  // The sections are made one after another, and later ones depend on what the builder has seen by
  // then.
  const parts = Object.entries(sources.layout).map(([name, section]) =>
    hasRows(section) ? receiptSection(sources, builder, name, section) : '',
  );
  return sources.writer.page(parts.join(''));
}

function receiptSection(sources: Sources, builder: PrintDataBuilder, name: string, section: Section): string {
  const { records, writer, order } = sources;
  const { guestdata, orderdata, extrachargedata } = order;
  const block = (id: string, maps: TagMap[]) =>
    writer.block(id, section, maps.map((tags) => writer.generateDetailSection(section, tags)).join(''));
  // A section that names no split counts as the usual one. A value that differs from it selects
  // the alternative, so "taxbyrate" leads to getTaxByRate.
  const isSplitBy = (usual: string) => (section.bifarcationtype || usual) === usual;

  switch (name) {
    case 'HEADER': {
      // The extra rows go only into what is filled in. The frame is still made from the section as
      // the template has it. A voided order that is also a repeat gets both messages.
      let rows = guestdata.voidBy ? addExtraTag(section, 'voidMessage') : section;
      if (guestdata.repeatMessage) rows = addExtraTag(rows, 'repeatMessage');
      const options = { printCount: printCountOf(sources) };
      const details = writer.generateDetailSection(rows, builder.getHeaderTags(guestdata), options);
      return writer.block('header_section', section, details);
    }
    case 'DETAILHEADER':
      // One empty map, not an empty list, so that the fixed text is printed once.
      return block('header_detail', [{}]);
    case 'ITEMDETAIL':
      return itemSection(sources);
    case 'DETAILFOOTER':
      return block('detail_footer', [builder.getDetailFooterTag(order)]);
    case 'DISCOUNTDETAIL': {
      const rows = summaries.getDiscountByName(orderdata, order.discountdata);
      return block('discount_detail_section', rows.map(summaries.getDisocuntTags));
    }
    case 'TAXDETAIL': {
      const taxesOf = isSplitBy('taxbyname') ? summaries.getTaxByName : summaries.getTaxByRate;
      return block('tax_detail_section', taxesOf(orderdata, extrachargedata).map(summaries.getTaxTags));
    }
    case 'PAYMENTDETAIL': {
      const field = isSplitBy('paymentbytype') ? 'type' : 'paymentmethod';
      const rows = summaries.getPaymentsBy(records, order.paymentdata, field);
      return block(
        'payment_detail_section',
        rows.map((row) => summaries.getPaymentTags(records, row)),
      );
    }
    case 'EXTRACHARGE':
      return block('extracharge_section', standing(extrachargedata).map(summaries.getExtrachargeTags));
    case 'FOOTER':
      return block('footer_section', [builder.getFooterTags(guestdata)]);
    default:
      return '';
  }
}

function printCountOf({ template, order: { guestdata } }: Sources): number {
  // Prints counted for other checks are taken off: a counter of 3 with 1 for others gives 2. Other
  // kinds of document have no counter and give 0.
  const others = num(guestdata.otherChecks);
  if (template.type === 'GUESTCHECK') return num(guestdata.guestcheck_print_counter) - others;
  return template.type === 'RECEIPT' ? num(guestdata.receipt_print_counter) - others : 0;
}

function itemSection(sources: Sources): string {
  const { records, template, layout, writer, order } = sources;
  const items = inBillOrder(getItemsForReceipt(records, order.orderdata), order);
  const byCategory = num(template.groupitemby) === 1;
  // 1 groups by category and 2 by subcategory. Anything else gives one plain list.
  if (!byCategory && num(template.groupitemby) !== 2) {
    return writer.block('item_detail', layout.ITEMDETAIL, itemRows(sources, items));
  }

  const field = byCategory ? 'categoryunkid' : 'subcategoryunkid';
  const names = records.read(byCategory ? 'APP_category' : 'APP_subcategory');
  // Grouped by the same field as the items, so the footer finds a group's order lines under the
  // same key.
  const lines = groupRows(order.orderdata, (line) => line[field]);
  const part = (id: string, section: Section | undefined, tags: TagMap) =>
    writer.block(id, section, writer.generateDetailSection(section, tags));
  // Object.entries gives whole-number keys in ascending order before all others, so groups with
  // such ids follow the id and not the order of the items.
  const groups = Object.entries(groupRows(items, (item) => item[field])).map(([key, group]) => {
    const name = names?.[key] ?? NOT_AVAILABLE;
    // Numbers start again at 1 in each group, on copies. Items that aren't printed are counted too
    // and leave a gap.
    const numbered = group.map((item, index) => ({ ...item, srno: index + 1 }));
    return (
      part(
        'group_header',
        layout.GROUPHEADER,
        textTags({ [byCategory ? 'categoryName' : 'subcategoryName']: name }),
      ) +
      itemRows(sources, numbered) +
      (byCategory ? part('group_footer', layout.GROUPFOOTER, getGroupFooterTags(group, lines[key])) : '')
    );
  });
  // No section is passed, because the rows and headings were already made from sections of their
  // own.
  return writer.block('item_detail', undefined, groups.join(''));
}

function itemRows({ records, layout, writer }: Sources, items: ReceiptPrintItem[]): string {
  let text = '';
  for (const item of items) {
    // Skipping an item also skips its modifiers, even those that would be printed themselves.
    if (item.printonreceipt !== 1) continue;
    text += writer.generateDetailSection(layout.ITEMDETAIL, getReceiptItemTag(records, item));
    // Depends on the item having modifiers at all, so the heading appears even when none of them
    // is printed.
    if (item.modifier.length) text += writer.generateSectionHeader(layout.MODIFIERITEMDETAIL);
    for (const modifier of item.modifier.filter((row) => row.printonreceipt === 1)) {
      text += writer.generateDetailSection(layout.MODIFIERITEMDETAIL, getReceiptItemTag(records, modifier));
    }
  }
  return text;
}
