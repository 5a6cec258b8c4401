import { inject, Injectable } from '@angular/core';
import { CloudPrint, type OrderPrint } from './cloud-print.ts';
import {
  askerOf,
  dishesWithoutTicket,
  missingTicketTemplate,
  type PrintDevice,
  type PrintKind,
  type RenderedJob,
} from './engine/routing.ts';
import { PrintMessages } from './print-messages.ts';
import { PrintRenderer } from './print-renderer.ts';

const EXTRAS: Partial<Record<OrderPrint['type'], string>> = {
  checkers: 'CHECKERSPRINTER',
  label: 'LABELPRINTER',
};

/** A device that is to print, and as what. */
export interface Target {
  device: PrintDevice;
  kind: PrintKind;
  key: string;
}

/** Tells of what the user expects on paper, and no device of this terminal prints. */
@Injectable({ providedIn: 'root' })
export class MissingPrints {
  private readonly cloudPrint = inject(CloudPrint);
  private readonly renderer = inject(PrintRenderer);
  private readonly messages = inject(PrintMessages);

  /** True when all of it is missing, and would come out once the terminal prints through the outlet's print server. */
  tell(print: OrderPrint, targets: Target[], jobs: RenderedJob[]): boolean {
    const { type, isReprint = false, printOnCaptainPrinter = false, printData: order } = print;
    const asker = askerOf(order);
    switch (type) {
      case 'checkers':
        return false;
      case 'label':
        if (isReprint && !jobs.length) this.messages.noTemplate('LABEL', asker);
        return false;
      case 'guestCheck':
      case 'printReceipt': {
        if (jobs.length) return false;
        const kind = type === 'guestCheck' ? 'GUESTCHECK' : 'RECEIPT';
        if (this.needsServer) return this.messages.notThroughServer(kind);
        this.messages.noTemplate(kind, asker);
        return false;
      }
    }
    const dishes = dishesWithoutTicket(order.orderdata, jobs);
    if (dishes.length && this.needsServer) return this.messages.notThroughServer('KOT');
    const kitchen = targets.filter(({ kind }) => kind === 'KOT');
    const missing = missingTicketTemplate(
      { isReprint, printOnCaptainPrinter },
      {
        devices: targets.length,
        kotTemplates: kitchen.filter(({ device }) =>
          this.renderer.getTemplate('KOT', order.guestdata.ordertype, device),
        ).length,
        printed: jobs.map(({ printType }) => printType),
      },
    );
    if (missing) this.messages.noTemplate(missing, asker);
    else if (!isReprint && kitchen.length && dishes.length) this.messages.noPrinter(dishes, asker);
    return false;
  }

  /** Most houses have no paper for the pass and no labels, and their print server would print none. */
  isExpected({ type }: OrderPrint): boolean {
    const kind = EXTRAS[type];
    const devices = this.renderer.serverDevices;
    return !kind || !devices?.length || devices.some(({ devicetype }) => devicetype === kind);
  }

  /** Whoever has no printer in the kitchen is meant to print through the outlet's print server, if there is one. */
  private get needsServer(): boolean {
    return !this.renderer.getDevices('KOTPRINTER').length && this.cloudPrint.isSwitchedOff;
  }
}
