import { SureSending } from '../../core/api/sure-sending.ts';
import type { Id } from '../../core/records/values.ts';
import type { ShiftManagementService } from '../../services/shifts/shift-management.service.ts';
import type { PayInOutRecord, ShiftTransactionRow } from '../../services/shifts/shift-records.ts';

/**
 * The attempts to store one movement. Whether an unanswered one is there is seen in the shift's list, which may also
 * have a movement that the same user has made on another terminal.
 */
export function movementSending(
  shiftService: ShiftManagementService,
  userid: Id,
  signOf: (currencyunkid: Id) => string | undefined,
  listed: ShiftTransactionRow[] = [],
): SureSending<PayInOutRecord, PayInOutRecord> {
  const known = new Set(listed.map(({ shiftdetailunkid }) => shiftdetailunkid));
  return new SureSending(
    async (movement) => {
      await shiftService.InsertTransaction({ shiftunkid: movement.shiftunkid, shiftdetail: [movement] });
      return movement;
    },
    async (sent) => {
      const { transactionlist } = await shiftService.getShiftDetails(userid);
      const isSent = (row: ShiftTransactionRow) =>
        !known.has(row.shiftdetailunkid) &&
        row.trantype === sent.trantype &&
        (row.cur_prefix || row.cur_suffix).trim() === signOf(sent.currencyunkid) &&
        (row.remarks ?? '').trim() === sent.remarks.trim() &&
        Math.abs(Number(row.amount) - Number(sent.currencyamount)) < 0.01;
      return transactionlist?.some(isSent) ? sent : undefined;
    },
  );
}
