const TICKET_KINDS = ['CAPTAIN', 'CHECKERS', 'KOT', 'LABEL'];

/** What the shell's print server needs of a job. */
export interface PrinterJob {
  devicename?: string;
  deviceip?: string;
  deviceport?: string | number;
  devicetype: string;
  printType?: string;
  /** The order's number. */
  order_id?: string;
  htmlarray: { htmldata: unknown }[];
}

/** To the desktop shell, all that isn't a bill or a report is a kitchen ticket. */
export const shellKindOf = (devicetype: string): string =>
  TICKET_KINDS.includes(devicetype) ? 'KOT' : devicetype;

/** One entry for each page. */
export function printerDataOf(jobs: PrinterJob[]): object[] {
  return jobs.flatMap(({ deviceip, deviceport, printType, ...job }) =>
    job.htmlarray.map(({ htmldata }) => ({
      deviceip,
      device: job.devicename,
      deviceport,
      html: htmldata,
      devicetype: shellKindOf(job.devicetype),
      printType,
      printTitle: job.order_id ?? '',
    })),
  );
}
