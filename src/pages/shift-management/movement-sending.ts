import { isUnanswered } from '../../core/api/refusal.ts';
import type { Id } from '../../core/records/values.ts';
import type { ShiftManagementService } from '../../services/shifts/shift-management.service.ts';
import type { PayInOutRecord, ShiftTransactionRow } from '../../services/shifts/shift-records.ts';

/** The attempts to store one movement. After a lost answer the shift's list says whether it is there. */
export class MovementSending {
  private readonly shiftService: ShiftManagementService;
  private readonly userid: Id;
  private readonly known: Set<Id>;
  private unanswered?: PayInOutRecord;

  constructor(shiftService: ShiftManagementService, userid: Id, listed: ShiftTransactionRow[] = []) {
    this.shiftService = shiftService;
    this.userid = userid;
    this.known = new Set(listed.map(({ shiftdetailunkid }) => shiftdetailunkid));
  }

  /** Gives the movement that is stored, which may be that of an earlier attempt. */
  async send(movement: PayInOutRecord): Promise<PayInOutRecord> {
    const earlier = await this.findUnanswered();
    if (earlier) return earlier;
    try {
      await this.shiftService.InsertTransaction({ shiftunkid: movement.shiftunkid, shiftdetail: [movement] });
    } catch (failure) {
      if (!isUnanswered(failure)) throw failure;
      this.unanswered = movement;
      if (!(await this.findUnanswered().catch(() => undefined))) throw failure;
    }
    return movement;
  }

  private async findUnanswered(): Promise<PayInOutRecord | undefined> {
    const sent = this.unanswered;
    if (!sent) return undefined;
    const { transactionlist } = await this.shiftService.getShiftDetails(this.userid);
    const isSent = ({ shiftdetailunkid, trantype, amount }: ShiftTransactionRow) =>
      !this.known.has(shiftdetailunkid) &&
      trantype === sent.trantype &&
      Math.abs(Number(amount) - Number(sent.currencyamount)) < 0.01;
    return transactionlist?.some(isSent) ? sent : undefined;
  }
}
