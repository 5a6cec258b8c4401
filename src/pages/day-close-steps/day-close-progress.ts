import type { DayCloseOrderRow, SignedInUser } from '../../services/day-close/day-close-records.ts';

export const DayCloseStep = {
  loginUsers: 1,
  pastSyncedOrders: 2,
  runningOrders: 3,
  finalizeDayclose: 4,
} as const;
export type DayCloseStep = (typeof DayCloseStep)[keyof typeof DayCloseStep];

export const hasBalance = ({ due }: DayCloseOrderRow): boolean => Number(due) !== 0;

/** Where a day close stands. A list is missing until its own load has succeeded, and then holds Next shut. */
export class DayCloseProgress {
  step: DayCloseStep = DayCloseStep.loginUsers;
  users?: SignedInUser[];
  past?: DayCloseOrderRow[];
  running?: DayCloseOrderRow[];

  get mayGoOn(): boolean {
    switch (this.step) {
      case DayCloseStep.loginUsers:
        return !!this.users;
      case DayCloseStep.pastSyncedOrders:
        return !!this.past && !this.past.some(hasBalance);
      case DayCloseStep.runningOrders:
        return this.running?.length === 0;
      default:
        return false;
    }
  }

  /** Nothing for the summary. */
  listOf(step: DayCloseStep): readonly unknown[] | undefined {
    return [this.users, this.past, this.running][step - 1];
  }

  /** Passes the order steps that are known to be empty. */
  next(): void {
    if (!this.mayGoOn) return;
    this.step = (this.step + 1) as DayCloseStep;
    if (this.listOf(this.step)?.length === 0) this.next();
  }

  previous(): void {
    if (this.step > DayCloseStep.loginUsers) this.step = (this.step - 1) as DayCloseStep;
  }

  /** Of a step that lies behind: passed in good order, or over users who are still there. */
  markOf(step: DayCloseStep): 'checkmark' | 'alert' | undefined {
    if (step >= this.step) return undefined;
    return step === DayCloseStep.loginUsers && this.users?.length ? 'alert' : 'checkmark';
  }
}
