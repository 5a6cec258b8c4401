import { Privilege } from '../../core/privileges.ts';
import { sameId } from '../../core/records/values.ts';
import type { StockLevel, StockVoucher } from '../../services/inventory/engine/records.ts';
import type { PhysicalStockLine } from '../../services/inventory/engine/stock-vouchers.ts';
import { isLive, numberOf } from '../../services/inventory/engine/values.ts';

export type Count = StockVoucher<PhysicalStockLine>;

export type CountStep = 'APPROVED' | 'REJECTED' | 'PROCESSED';

/** What a count may become. Where the outlet asks for approval, only an approved one is processed. */
export function nextSteps(
  status: string,
  needsApproval: boolean,
  has: (right: Privilege) => boolean,
): CountStep[] {
  const steps: CountStep[] = [];
  if (needsApproval && has(Privilege.approveCount)) {
    if (status === 'CREATED' || status === 'REJECTED') steps.push('APPROVED');
    if (status === 'CREATED' || status === 'APPROVED') steps.push('REJECTED');
  }
  if (status === (needsApproval ? 'APPROVED' : 'CREATED') && has(Privilege.processCount))
    steps.push('PROCESSED');
  return steps;
}

const differences = ({ item_detail }: Count) =>
  item_detail.filter((line) => isLive(line) && numberOf(line.quantity));

/**
 * The items whose difference another count has booked already, with that count's number. The other came first, and this
 * one reckons with it, where it was processed before the item was put on this one, or where the books still hold what
 * this one was set beside.
 */
export function countedTwice(count: Count, processed: Count[], levels: StockLevel[]): string[] {
  return differences(count).flatMap(({ name, itemmasterunkid: id, bookstock, tran_datetime = '' }) => {
    const stock = levels.find((level) => sameId(level.itemmasterunkid, id))?.stock_on_hand;
    if (Math.abs(numberOf(stock) - numberOf(bookstock)) < 1e-4) return [];
    const others = processed.filter(
      (other) =>
        (other.voucher_detail.modified_datetime || tran_datetime) >= tran_datetime &&
        differences(other).some((line) => sameId(line.itemmasterunkid, id)),
    );
    return others.map(({ voucher_detail }) => `${name} (${voucher_detail.voucher_no})`);
  });
}
