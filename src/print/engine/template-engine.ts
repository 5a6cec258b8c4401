import type { PrintedOrder, PrintRecords } from './print-records.ts';
import { generateReceipt } from './receipt.ts';
import { SectionWriter } from './section-writer.ts';
import type { Layout, PrintTemplate, Rendering } from './template.ts';
import { generateItemsLabel, generateTicket } from './tickets.ts';

/** Makes what a printer is sent of a template and an order. It changes neither. */
export class PrintTemplateEngine {
  private readonly records: PrintRecords;

  constructor(records: PrintRecords) {
    this.records = records;
  }

  /** Throws when the template's layout can't be read. */
  generatePrint(template: PrintTemplate, order: PrintedOrder, isReprint = false): Rendering {
    if (!template.jsondata) return '';
    const { records } = this;
    const layout = JSON.parse(template.jsondata) as Layout;
    const writer = new SectionWriter(records, template.settings ?? {});
    const sources = { records, template, layout, writer, order };
    switch (template.type) {
      case 'KOT':
      case 'CAPTAIN':
        return generateTicket(sources, template.type, isReprint);
      case 'CHECKERSKOT':
      case 'CHECKERS':
        return generateTicket(sources, 'CHECKERS', false);
      case 'LABEL':
        return generateItemsLabel(sources);
      default:
        return generateReceipt(sources);
    }
  }
}
