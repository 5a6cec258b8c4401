import { inject, Injectable } from '@angular/core';
import { Common, type PrintMoments } from '../core/common.ts';
import { BILL_COUNTERS, type BillKind, billKindOf } from './bill-kind.ts';
import { num } from '../order/engine/amounts.ts';
import type { OrderRecord } from '../order/engine/order-record.ts';
import { readOrder } from '../order/engine/read-order.ts';
import type { PrintOperation } from '../order/ports.ts';
import { ManagerGate } from '../ui/manager/manager-gate.ts';
import { BillFollowUps, isMessage } from './bill-follow-ups.ts';
import { CloudPrint, type HandedPrint } from './cloud-print.ts';
import { DEFAULT_RECEIPT } from './engine/layouts.ts';
import type { PrintedOrder } from './engine/print-records.ts';
import { missingTicketTemplate, type PrintDevice } from './engine/routing.ts';
import { PrintMessages } from './print-messages.ts';
import { type PrintMode, PrintRenderer } from './print-renderer.ts';
import { TicketJournal } from './ticket-journal.ts';
import { Transports } from './transports/transports.ts';

/** A ticket needs only the header and the lines. */
type Printable = Partial<PrintedOrder>;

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
  private readonly journal = inject(TicketJournal);
  private readonly followUps = inject(BillFollowUps);
  private readonly managerGate = inject(ManagerGate);
  private readonly common = new Common();
  /** The orders whose bill was asked for and is still on its way: a second tap prints nothing. */
  private readonly askedFor = new Set<string>();

  /** Prints what the terminal's switches and the user's rights allow. "generatePdf" gives the receipt's HTML. */
  async printingWrapper(
    operation: PrintOperation | 'generatePdf',
    order: OrderRecord,
    printOnSettle = false,
    switches?: PrintMoments,
  ): Promise<string | undefined> {
    if (operation === 'generatePdf')
      return (await this.mayPrint(order, 'RECEIPT')) ? this.generatePdf(order) : undefined;
    const moments = switches ?? this.common.getCommonPrintingSetting(order.guestdata.ordertype);
    if (operation === 'printOrder') await this.printOnRequest(order, billKindOf(order, moments));
    if (operation === 'saveOrder' && moments.printOnSave)
      await this.printBill(order, billKindOf(order, moments));
    if (operation === 'settleOrder' && (printOnSettle || moments.printOnSettle))
      await this.printReceipt(order);
    if (operation === 'voidOrder' && moments.printOnVoid) await this.printReceipt(order);
    return undefined;
  }

  /** A first print with `printOnCaptainPrinter` goes to both kinds of printer, a reprint to one of them. */
  async printKot(given: Printable, isReprint: boolean, printOnCaptainPrinter = false): Promise<void> {
    if (!given.guestdata) return;
    const order = copyOf(given);
    const entry = isReprint ? undefined : this.journal.owe(order, printOnCaptainPrinter);
    if (!isReprint && !entry) return;
    const asked = { isReprint, printOnCaptainPrinter };
    const isRepeat = !!entry?.sent;
    const kitchen = isReprint && printOnCaptainPrinter ? [] : this.getDevices('KOTPRINTER');
    const captain = printOnCaptainPrinter ? this.getDevices('CAPTAINPRINTER') : [];
    this.warmUp();

    const handed = isRepeat ? { isReprint: true, printOnCaptainPrinter: false } : asked;
    const place = await this.cloudPrint.route({ type: 'kot', printData: order, ...handed }, order.sender);
    if (place !== 'here') {
      if (entry)
        this.journal.close(
          entry,
          place === 'later' ? 'stillOwed' : { sent: isRepeat || place === 'handed over' },
        );
      return;
    }

    const jobs = [
      ...this.renderer.renderFor(kitchen, 'KOT', order, isReprint || isRepeat),
      ...this.renderer.renderFor(captain, 'CAPTAIN', order, isReprint || isRepeat),
    ];
    const deliver = () => this.transports.preparePrintObj(jobs);
    void (entry ? this.journal.send(entry, deliver) : deliver());
    const missing = missingTicketTemplate(asked, {
      devices: kitchen.length + captain.length,
      kotTemplates: kitchen.filter((device) =>
        this.renderer.getTemplate('KOT', order.guestdata.ordertype, device),
      ).length,
      printed: jobs.map(({ printType }) => printType),
    });
    if (missing) this.messages.noTemplate(missing, order.sender);
  }

  warmUp(): void {
    this.transports.warmUp(this.getDevices('KOTPRINTER'));
  }

  /** Prints the kitchen tickets that a reload or a crash has kept from their printers. */
  resumeTickets(): void {
    for (const { order, printOnCaptainPrinter } of this.journal.leftOver()) {
      void this.printKot(order, false, printOnCaptainPrinter);
    }
  }

  async printCheckersKot(given: Printable): Promise<void> {
    const order = await this.orderToPrintHere(given, 'checkers');
    if (!order) return;
    void this.transports.preparePrintObj(
      this.renderer.renderFor(this.getDevices('CHECKERSPRINTER'), 'CHECKERS', order),
    );
  }

  async printLabels(given: Printable, isReprint = false): Promise<void> {
    const order = await this.orderToPrintHere(given, 'label', { isReprint });
    if (!order) return;
    const jobs = this.renderer.renderFor(this.getDevices('LABELPRINTER'), 'LABEL', order);
    void this.transports.preparePrintObj(jobs);
    if (isReprint && !jobs.length) this.messages.noTemplate('LABEL', order.sender);
  }

  printGuestCheck(order: Printable): Promise<void> {
    return this.printBill(order, 'GUESTCHECK');
  }

  printReceipt(order: Printable): Promise<void> {
    return this.printBill(order, 'RECEIPT');
  }

  /** The receipt as HTML; nothing when no receipt printer has a template for it. */
  generatePdf(given: Printable): string | undefined {
    if (!given.guestdata) return '';
    for (const device of this.getDevices('RECEIPTPRINTER', 'generatepdf')) {
      const template = this.renderer.getTemplate('RECEIPT', given.guestdata.ordertype, device, 'generatepdf');
      // Whatever the printer takes, a PDF is neither lines of text nor enlarged.
      const screen = { ...device, connectiontype: 'BROWSER' };
      if (template)
        return this.renderer.render(template, screen, 'RECEIPT', copyOf(given))?.htmlarray.toString();
    }
    return undefined;
  }

  /**
   * Prints a ready report: of a shift, a day, a ledger. True when a printer or the outlet's print server took it,
   * false when none did, nothing when the print server is off.
   */
  async printMiniReport(html: string, sender = ''): Promise<boolean | undefined> {
    const place = await this.cloudPrint.route({ type: 'miniReport', printData: html }, sender);
    if (place !== 'here') return place === 'handed over' || undefined;
    const results = this.transports.sendMiniReport(this.getDevices('MINIREPORT'), html, sender);
    if (!results.length) this.messages.warn(NO_REPORT_DEVICE, sender, 'Alert');
    return new Promise((resolve) => {
      for (const result of results) void result.then((printed) => printed && resolve(true));
      void Promise.all(results).then((all) => resolve(all.includes(true)));
    });
  }

  /** A job that another terminal has handed to this one. */
  async printReceived(job: HandedPrint & { printedby?: string }, sender: string): Promise<void> {
    if (job.type === 'miniReport') return void (await this.printMiniReport(String(job.printData), sender));
    const order = {
      ...job.printData,
      guestdata: { ...job.printData.guestdata, printedby: job.printedby },
      sender,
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
    if (job) void this.transports.preparePrintObj([job]);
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

  private async mayPrint({ guestdata }: OrderRecord, kind: BillKind): Promise<boolean> {
    const rights = this.common.orderPrivilege();
    const [mayPrint, operation] =
      kind === 'RECEIPT'
        ? ([rights.canPrintReciept, 'Receipt'] as const)
        : ([rights.canPrintGuestCheck, 'Guestcheck'] as const);
    const authority =
      num(guestdata[BILL_COUNTERS[kind]]) > 0
        ? this.managerGate.authorize(mayPrint && rights.CanreprintGuestCheckReceipt, `Reprint${operation}`)
        : this.managerGate.authorize(mayPrint, operation);
    return !!(await authority);
  }

  private async printBill(given: Printable, kind: BillKind): Promise<void> {
    if (!given.guestdata) return;
    const order = copyOf(given);
    const devices = this.getDevices('RECEIPTPRINTER');
    this.transports.warmUp(devices);
    const type = kind === 'RECEIPT' ? 'printReceipt' : 'guestCheck';
    const place = await this.cloudPrint.route({ type, printData: copyOf(order) }, order.sender);
    if (place === 'dropped' || place === 'later') return;
    given.guestdata[BILL_COUNTERS[kind]] = this.followUps.countPrint(order, kind, place === 'here');
    if (place !== 'here') return;
    const rendered = this.renderer.renderFor(devices, kind, order);
    const jobs = rendered.filter((job) => !isMessage(job));
    void this.transports.preparePrintObj(jobs);
    if (!jobs.length) this.messages.noTemplate(kind, order.sender);
    if (kind === 'RECEIPT') this.followUps.sendMessages(order, rendered.filter(isMessage));
  }

  /** A copy of the order, unless it is empty or this terminal doesn't print it. */
  private async orderToPrintHere(
    given: Printable,
    type: 'checkers' | 'label',
    flags?: { isReprint: boolean },
  ): Promise<PrintedOrder | undefined> {
    if (!given.guestdata) return undefined;
    const order = copyOf(given);
    return (await this.cloudPrint.route({ type, printData: order, ...flags }, order.sender)) === 'here'
      ? order
      : undefined;
  }
}
