import { inject, Injectable } from '@angular/core';
import { Common, type PrintMoments } from '../core/common.ts';
import { randomUuid } from '../core/identifiers.ts';
import { BILL_COUNTERS, type BillKind, billKindOf, countedAs } from './bill-kind.ts';
import { wordsOfOrders } from '../order/approval-words.ts';
import { num } from '../order/engine/amounts.ts';
import { orderName } from '../order/engine/order-name.ts';
import type { OrderRecord } from '../order/engine/order-record.ts';
import { readOrder } from '../order/engine/read-order.ts';
import type { PrintOperation } from '../order/ports.ts';
import { ManagerGate } from '../ui/manager/manager-gate.ts';
import { BillFollowUps, isMessage } from './bill-follow-ups.ts';
import { CloudPrint, type HandedPrint, type OrderPrint } from './cloud-print.ts';
import { delay } from './delay.ts';
import { DEFAULT_RECEIPT } from './engine/layouts.ts';
import type { PrintedOrder } from './engine/print-records.ts';
import { askerOf, type PrintDevice, type PrintKind, textOnScreen } from './engine/routing.ts';
import { MissingPrints, type Target } from './missing-prints.ts';
import { isForgotten, type JournalEntry, PrintJournal } from './print-journal.ts';
import type { Outcome } from './outcome.ts';
import { PresentTable } from './present-table.ts';
import { loadOwnCaptions } from '../core/texts/text.ts';
import { PrintMessages } from './print-messages.ts';
import { type PrintMode, PrintRenderer } from './print-renderer.ts';
import { PrintedChecks } from './printed-checks.ts';
import { Transports } from './transports/transports.ts';
import { Unprinted } from './unprinted.ts';

/** A ticket needs only the header and the lines. */
type Printable = Partial<PrintedOrder>;

const BILL_TYPES = { GUESTCHECK: 'guestCheck', RECEIPT: 'printReceipt' } as const;
/** How an older print server marks what may have been printed before. */
const AS_REPRINT = { isReprint: true, printOnCaptainPrinter: false };
/** A page that is being left fails its requests, and nobody reads the notice. */
const FAILURE_SEEN_MS = 3000;

/** Among the devices that have got a print. */
const PRINT_SERVER = 'print server';
const NO_REPORT_DEVICE = 'No device has been configure in terminal to print report.';

/** Prints work on a copy of their own: they wait for a moment, and the caller's order goes on changing. */
const copyOf = (order: Printable): PrintedOrder => readOrder(structuredClone(order) as Partial<OrderRecord>);

/**
 * Everything that is printed goes through here. The operations tell the user of their own failures, and resolve
 * once the jobs are with the transports; only a mini report waits for its printers.
 */
@Injectable({ providedIn: 'root' })
export class PrintService {
  private readonly cloudPrint = inject(CloudPrint);
  private readonly renderer = inject(PrintRenderer);
  private readonly transports = inject(Transports);
  private readonly messages = inject(PrintMessages);
  private readonly missingPrints = inject(MissingPrints);
  private readonly journal = inject(PrintJournal);
  private readonly unprinted = inject(Unprinted);
  private readonly presentTable = inject(PresentTable);
  private readonly followUps = inject(BillFollowUps);
  private readonly printedChecks = inject(PrintedChecks);
  private readonly managerGate = inject(ManagerGate);
  private readonly common = new Common();
  /** The orders whose bill was asked for and is still on its way: a second tap prints nothing. */
  private readonly askedFor = new Set<string>();

  constructor() {
    this.presentTable.onMove(() => this.askAboutFailures());
  }

  /** Prints what the terminal's switches and the user's rights allow. "generatePdf" gives the receipt's HTML. */
  async printingWrapper(
    operation: PrintOperation | 'generatePdf',
    order: OrderRecord,
    printOnSettle = false,
    switches?: PrintMoments,
  ): Promise<string | undefined> {
    const moments = switches ?? this.common.getCommonPrintingSetting(order.guestdata.ordertype);
    if (operation === 'generatePdf')
      return (await this.mayPrint(order, billKindOf(order, moments))) ? this.generatePdf(order) : undefined;
    if (operation === 'printOrder') await this.printOnRequest(order, billKindOf(order, moments));
    if (operation === 'saveOrder' && moments.printOnSave)
      await this.printBill(order, billKindOf(order, moments));
    if (operation === 'settleOrder' && (printOnSettle || moments.printOnSettle))
      await this.printReceipt(order);
    if (operation === 'voidOrder' && moments.printOnVoid) await this.printReceipt(order);
    return undefined;
  }

  /** A first print with `printOnCaptainPrinter` goes to both kinds of printer, a reprint to one of them. */
  async printKot(order: Printable, isReprint: boolean, printOnCaptainPrinter = false): Promise<void> {
    await this.print('kot', order, { isReprint, printOnCaptainPrinter });
  }

  async printCheckersKot(order: Printable): Promise<void> {
    await this.print('checkers', order);
  }

  async printLabels(order: Printable, isReprint = false): Promise<void> {
    await this.print('label', order, { isReprint });
  }

  warmUp(): void {
    this.transports.warmUp(this.getDevices('KOTPRINTER'));
  }

  /** Prints what a reload or a crash has kept from its printers, and asks about what had failed before. */
  async resume(): Promise<void> {
    await this.journal.inherit();
    if (!this.cloudPrint.isSignedOut) this.bringAgain(this.journal.leftOver.filter((entry) => !entry.failed));
    // On the login page, nothing else has loaded the words to ask with.
    await loadOwnCaptions().catch(this.messages.log);
    this.askAboutFailures();
  }

  printGuestCheck(order: Printable): Promise<void> {
    return this.printBill(order, 'GUESTCHECK');
  }

  printReceipt(order: Printable): Promise<void> {
    return this.printBill(order, 'RECEIPT');
  }

  /** The order's bill as HTML; nothing when no receipt printer has a template for it. */
  generatePdf(given: Printable): string | undefined {
    const { guestdata } = given;
    if (!guestdata) return '';
    const { ordertype } = guestdata;
    const kind = billKindOf(given, this.common.getCommonPrintingSetting(ordertype));
    for (const device of this.getDevices('RECEIPTPRINTER', 'generatepdf')) {
      const template = this.renderer.getTemplate(kind, ordertype, device, 'generatepdf');
      if (!template) continue;
      // Whatever the printer takes, a PDF is neither lines of text nor enlarged.
      const bill = this.renderer.render(
        template,
        { ...device, connectiontype: 'BROWSER' },
        kind,
        copyOf(given),
      );
      return bill && textOnScreen(bill);
    }
    return undefined;
  }

  /**
   * Prints a ready report: of a shift, a day, a ledger. True when a printer or the outlet's print server took it,
   * false when none did, nothing when the print server is off.
   */
  async printMiniReport(html: string, sender = ''): Promise<boolean | undefined> {
    const job = { type: 'miniReport', printData: html, mark: randomUuid() } as const;
    const place = await this.cloudPrint.route(job, { sender });
    if (place !== 'here') return place === 'handed over' || undefined;
    const results = this.transports.sendMiniReport(this.getDevices('MINIREPORT'), html, sender);
    if (!results.length) this.messages.warn(NO_REPORT_DEVICE, { sender }, 'Alert');
    return new Promise((resolve) => {
      for (const result of results) void result.then((outcome) => outcome === 'printed' && resolve(true));
      void Promise.all(results).then((all) => resolve(all.includes('printed')));
    });
  }

  /** A job that another terminal has handed to this one, and may forget once it is on this one's disk. */
  async printReceived(job: HandedPrint & { printedby?: string }, sender: string): Promise<void> {
    const printing = this.printFor(job, sender);
    const { mark } = job;
    const confirmed = mark && this.journal.saved().then(() => this.cloudPrint.confirm(sender, mark));
    await Promise.all([printing, confirmed]);
  }

  /** False for any message but the print server's word that it has a job of this terminal. */
  hearsOfOwnJob(message: string): boolean {
    const mark = this.cloudPrint.readConfirmation(message);
    if (mark === undefined) return false;
    // The answer may come when the user is being asked already.
    const late = this.journal.leftOver.find((entry) => entry.mark === mark);
    if (late) this.entrust(late, copyOf(late.job!.printData));
    return true;
  }

  private async printFor(job: HandedPrint & { printedby?: string }, sender: string): Promise<void> {
    if (job.type === 'greeting') return;
    if (job.type === 'miniReport') return void (await this.printMiniReport(job.printData, sender));
    const order = {
      ...job.printData,
      guestdata: { ...job.printData.guestdata, printedby: job.printedby },
      sender,
      senderMark: job.mark,
    };
    if (job.type === 'guestCheck') await this.printGuestCheck(order);
    if (job.type === 'printReceipt') await this.printReceipt(order);
    if (job.type === 'checkers') await this.printCheckersKot(order);
    if (job.type === 'label') await this.printLabels(order, !!job.isReprint);
    if (job.type === 'kot' || job.type === 'captain')
      await this.printKot(order, !!job.isReprint, !!job.printOnCaptainPrinter);
  }

  openCashDrawer(): void {
    this.transports.openCashDrawers(this.getDevices('CASHDRAWER'));
  }

  /** Prints a sample on a device that needn't be saved yet, or opens a drawer over the network. */
  testPrint(order: Printable, device: PrintDevice): void {
    if (device.devicetype === 'CASHDRAWER') {
      return this.transports.openCashDrawers([{ ...device, connectiontype: 'NETWORKPRINTING' }]);
    }
    const job = this.renderer.render(DEFAULT_RECEIPT, device, 'RECEIPT', copyOf(order));
    if (job) void Promise.all(this.transports.preparePrintObj([job]));
  }

  getDevices(kind: string, mode: PrintMode = ''): PrintDevice[] {
    return this.renderer.getDevices(kind, mode);
  }

  private async printOnRequest(order: OrderRecord, kind: BillKind): Promise<void> {
    const key = order.guestdata.guestunkid;
    if (this.askedFor.has(key)) return;
    this.askedFor.add(key);
    try {
      if (await this.mayPrint(order, kind)) await this.printBill(order, kind);
    } finally {
      this.askedFor.delete(key);
    }
  }

  private async mayPrint(order: OrderRecord, kind: BillKind): Promise<boolean> {
    const rights = this.common.orderPrivilege();
    const countsAs = countedAs(order, kind);
    const counted = num(order.guestdata[BILL_COUNTERS[countsAs]]);
    const isOwed = this.journal.owesBill(countsAs, order.guestdata.guestunkid);
    const others = countsAs === 'GUESTCHECK' ? this.printedChecks.countOthers(order, isOwed) : 0;
    const printed = counted - Number(isOwed) - others;
    const [mayPrint, operation] =
      kind === 'RECEIPT'
        ? ([rights.canPrintReciept, 'Receipt'] as const)
        : ([rights.canPrintGuestCheck, 'Guestcheck'] as const);
    const subject = wordsOfOrders([order]);
    const authority =
      printed > 0
        ? this.managerGate.authorize(
            mayPrint && rights.CanreprintGuestCheckReceipt,
            `Reprint${operation}`,
            subject,
          )
        : this.managerGate.authorize(mayPrint, operation, subject);
    return !!(await authority);
  }

  private async printBill(given: Printable, kind: BillKind): Promise<void> {
    const countsAs = countedAs(given, kind);
    const counted = await this.print(BILL_TYPES[kind], given, { countsAs });
    const counter = BILL_COUNTERS[countsAs];
    if (counted && given.guestdata) given.guestdata[counter] = counted[counter];
  }

  /** The road of every print of an order. Gives the header as it was printed. */
  private async print(
    type: OrderPrint['type'],
    { guestdata, ...order }: Printable,
    flags: Omit<OrderPrint, 'type' | 'printData'> = {},
  ): Promise<PrintedOrder['guestdata'] | undefined> {
    if (!guestdata) return undefined;
    const entry = this.journal.note({ type, printData: copyOf({ ...order, guestdata }), ...flags });
    // A bill takes the place of one that has failed.
    this.askAboutFailures();
    return entry && this.bring(entry);
  }

  private bringAgain(entries: JournalEntry[]): void {
    for (const left of entries) {
      const entry = this.journal.begin(left);
      if (entry) void this.presentTable.follow(entry).then((followed) => this.bring(followed));
    }
  }

  private askAboutFailures(): void {
    this.unprinted.show((entries) => this.bringAgain(entries));
  }

  private async bring(entry: JournalEntry): Promise<PrintedOrder['guestdata'] | undefined> {
    const job = { ...entry.job!, printData: copyOf(entry.job!.printData) };
    const { printData: order, type, countsAs } = job;
    const targets = this.targetsOf(job).filter(({ key }) => entry.got?.[key] !== 'printed');
    this.transports.warmUp(targets.map(({ device }) => device));

    const handed = {
      ...job,
      mark: entry.mark,
      ...(entry.isRepeat && AS_REPRINT),
      ...((entry.isRepeat || isForgotten(entry)) && { printData: { ...order, isRepeat: true } }),
    };
    const place = await this.cloudPrint.route(handed, askerOf(order), this.unprinted.wouldGrowBy(order));
    if (place === 'later') return void this.putOff(entry);
    if (place === 'dropped') return void this.end(entry, this.missingPrints.isExpected(job));
    if (place === 'handed over') return this.entrust(entry, order);
    this.count(entry, order, true);
    // Each template shows the counter of its own kind.
    if (type === 'printReceipt' && countsAs)
      order.guestdata.receipt_print_counter = order.guestdata[BILL_COUNTERS[countsAs]];
    if (countsAs === 'GUESTCHECK') order.guestdata.otherChecks = this.printedChecks.countOthers(order);
    void this.deliver(this.journal.keep({ ...entry, job, counted: !!countsAs }), targets);
    return order.guestdata;
  }

  /** The outlet's print server has it, and answers for it from now on. */
  private entrust(entry: JournalEntry, order: PrintedOrder): PrintedOrder['guestdata'] {
    this.count(entry, order, false);
    this.end({ ...entry, got: { ...entry.got, [PRINT_SERVER]: 'printed' } });
    return order.guestdata;
  }

  private count({ job, counted }: JournalEntry, order: PrintedOrder, printsHere: boolean): void {
    const { countsAs } = job!;
    if (countsAs && !counted) this.followUps.countPrint(order, countsAs, printsHere);
    else if (countsAs === 'GUESTCHECK') this.printedChecks.note(order, true);
  }

  private async deliver(entry: JournalEntry, targets: Target[]): Promise<void> {
    const { printData: order, type, isReprint = false } = entry.job!;
    const rendered = targets.flatMap(({ device, kind, key }) => {
      const isRepeat = !!entry.isRepeat || entry.got?.[key] === 'perhaps';
      return this.renderer
        .renderFor([device], kind, marked(order, kind, isRepeat), isReprint || isRepeat)
        .map((job) => ({ ...job, key, got: (outcome: Outcome) => this.journal.mark(entry, key, outcome) }));
    });
    // What other terminals' printers have failed to print stays listed here.
    if (!rendered.length && isIncomplete(entry)) {
      this.messages.noPrinter([orderName(order.guestdata)], askerOf(order));
      return this.end(entry, true);
    }
    const jobs = rendered.filter((job) => !isMessage(job));
    const asked = { ...entry.job!, isReprint: isReprint && !entry.isRepeat };
    if (!entry.got && this.missingPrints.tell(asked, targets, jobs)) return this.end(entry, true);
    const deliveries = this.transports.preparePrintObj(jobs);
    if (type === 'printReceipt') this.followUps.sendMessages(order, rendered.filter(isMessage));
    // The guest has it.
    for (const { key } of rendered.filter(isMessage)) void this.journal.mark(entry, key, 'printed');

    const outcomes = await Promise.all(
      deliveries.map(async (delivery, index) => {
        const outcome = await delivery;
        void this.journal.mark(entry, jobs[index].key, outcome);
        return outcome;
      }),
    );
    const isPrinted = outcomes.every((outcome) => outcome === 'printed');
    if (!isPrinted) await delay(FAILURE_SEEN_MS);
    this.end(entry, !isPrinted);
  }

  /** Somebody has logged out, or wants it printed while nobody is signed in. */
  private putOff(entry: JournalEntry): void {
    this.journal.leave(entry);
    this.askAboutFailures();
  }

  private end(entry: JournalEntry, failed = false): void {
    this.journal.end(entry, failed);
    this.askAboutFailures();
  }

  private targetsOf({ type, isReprint, printOnCaptainPrinter }: OrderPrint): Target[] {
    const of = (deviceType: string, kind: PrintKind): Target[] =>
      this.getDevices(deviceType).map((device) => ({ device, kind, key: keyOf(device) }));
    switch (type) {
      case 'checkers':
        return of('CHECKERSPRINTER', 'CHECKERS');
      case 'label':
        return of('LABELPRINTER', 'LABEL');
      case 'guestCheck':
        return of('RECEIPTPRINTER', 'GUESTCHECK');
      case 'printReceipt':
        return of('RECEIPTPRINTER', 'RECEIPT');
      default:
        return [
          ...(isReprint && printOnCaptainPrinter ? [] : of('KOTPRINTER', 'KOT')),
          ...(printOnCaptainPrinter ? of('CAPTAINPRINTER', 'CAPTAIN') : []),
        ];
    }
  }
}

const isIncomplete = ({ got = {} }: JournalEntry) =>
  Object.values(got).some((outcome) => outcome !== 'printed');

const keyOf = ({
  devicetype,
  deviceunkid,
  connectiontype,
  devicename,
  deviceip,
  deviceaddress,
}: PrintDevice) => [devicetype, deviceunkid, connectiontype, devicename, deviceip, deviceaddress].join('|');

/** A kitchen ticket has a heading of its own for what may have been printed before. */
const marked = (order: PrintedOrder, kind: PrintKind, isRepeat: boolean): PrintedOrder =>
  isRepeat && kind !== 'KOT' && kind !== 'CAPTAIN'
    ? { ...order, guestdata: { ...order.guestdata, repeatMessage: 'Re-print' } }
    : order;
