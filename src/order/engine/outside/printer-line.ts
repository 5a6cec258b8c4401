/** From so many vouchers in a row without an answer on, a fiscal printer counts as off. */
const SILENT_FROM = 2;

/** Whether the next sale may leave for a fiscal printer: from one that is off, each would leave the user one more question. */
export class PrinterLine {
  /** In a row. */
  unanswered: number;
  private mayTryOne = false;

  constructor(unanswered = 0) {
    this.unanswered = unanswered;
  }

  get isOff(): boolean {
    return this.unanswered >= SILENT_FROM;
  }

  /** Ask once for each voucher, right before it leaves. */
  admits(): boolean {
    const isOne = this.mayTryOne;
    this.mayTryOne = false;
    return !this.isOff || isOne;
  }

  /** Somebody has looked at the printer, or it has rested for a while. */
  tryOne(): void {
    this.mayTryOne = true;
  }

  /** Be it a refusal, or late. */
  answered(): void {
    this.unanswered = 0;
  }

  leftUnanswered(): void {
    this.unanswered++;
  }
}
