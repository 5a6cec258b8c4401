import { DestroyRef, inject, Injectable } from '@angular/core';
import { Common } from '../core/common.ts';
import { printsViaCloud } from '../core/device/prints-via-cloud.ts';
import { EventBus } from '../core/event-bus.ts';
import { StorageService } from '../core/records/storage.service.ts';
import { isOn, sameId } from '../core/records/values.ts';
import { text } from '../core/texts/text.ts';
import { within } from '../platform/printing/within.ts';
import type { BillKind } from './bill-kind.ts';
import { delay } from './delay.ts';
import type { PrintedOrder } from './engine/print-records.ts';
import type { Asker } from './engine/routing.ts';
import { PrintMessages } from './print-messages.ts';

const FIRST_WAIT_MS = 800;
const LONGEST_WAIT_MS = 5000;
/** A decision that has told the user so itself. */
const NOT_ACTIVE = 'not active';

export interface OrderPrint {
  type: 'kot' | 'captain' | 'guestCheck' | 'printReceipt' | 'checkers' | 'label';
  printData: PrintedOrder;
  /** A copy that somebody has asked for. */
  isReprint?: boolean;
  /** A first ticket goes to both kinds of printer, a copy to one of them. */
  printOnCaptainPrinter?: boolean;
  /** Of a bill. */
  countsAs?: BillKind;
}

/** A print that one terminal hands to the outlet's print server. */
export type HandedPrint = { type: 'miniReport'; printData: string } | OrderPrint;

/** "dropped": the user has been told. "later": nobody is signed in at a terminal. */
export type PrintPlace = 'here' | 'handed over' | 'dropped' | 'later';

/** Whether this terminal prints a job itself. */
@Injectable({ providedIn: 'root' })
export class CloudPrint {
  private readonly eventListener = inject(EventBus);
  private readonly storage = inject(StorageService);
  private readonly messages = inject(PrintMessages);
  private readonly life = inject(DestroyRef);
  private readonly common = new Common();

  /**
   * The outlet has a print server, and this terminal doesn't print through it. One that was set up after the server
   * starts so.
   */
  get isSwitchedOff(): boolean {
    const { terminalunkid, cloudserver_terminalunkid: server } = this.storage.read('selectedTerminal') ?? {};
    const hasServer = this.common.isPeripheralMode() && !!server && !sameId(server, terminalunkid);
    return hasServer && !printsViaCloud(this.storage);
  }

  /** Starts the decision, waits for it, and hands the job over if that is what it says. */
  async route(job: HandedPrint, asker: Asker): Promise<PrintPlace> {
    const { sender } = asker;
    const decisions: Promise<unknown>[] = [];
    this.eventListener.publish('cloudprint:cloudprint-status', {
      waitUntil: (one) => void decisions.push(one),
    });
    const decided = Promise.allSettled(decisions);
    await delay(FIRST_WAIT_MS);
    const results = await within(LONGEST_WAIT_MS, decided);
    // Until the terminal is chosen, its printers aren't known either.
    if (this.life.destroyed || !this.storage.read('islogin')) return 'later';

    const status: string | number | boolean = this.storage.get('cloudPrintStatus');
    if (!status || (status as string) === '0') return 'here';
    // A job that came from another terminal isn't passed on: it could go round for ever.
    if (isOn(status) && !sender) {
      this.eventListener.publish('cloudprint:cloudprint-data', job);
      return 'handed over';
    }
    const isTold = results?.some((one) => one.status === 'fulfilled' && one.value === NOT_ACTIVE);
    if (sender || !isTold)
      this.messages.warn(
        text('common.lbl_cloud_print_availablity_warning'),
        asker,
        text('front_common.lbl_warning'),
      );
    return 'dropped';
  }
}
