import { parseJson } from '../../core/records/values.ts';

export interface EInvoiceData {
  outletName: string;
  regNo: string;
  /** ISO 8601, in UTC. */
  invoiceDateTime: string;
  invoiceTotal: string;
  taxTotal: string;
}

const LONGEST_VALUE = 255;

/** One byte of tag, one of length, and the value in UTF-8, cut after the last whole letter that fits. */
export function toTlv(tag: number, value: string): number[] {
  const bytes = new Uint8Array(LONGEST_VALUE);
  const { written } = new TextEncoder().encodeInto(value, bytes);
  return [tag, written, ...bytes.subarray(0, written)];
}

/** The text of the e-invoice QR code. */
export function eInvoiceText(data: EInvoiceData): string {
  const values = [data.outletName, data.regNo, data.invoiceDateTime, data.invoiceTotal, data.taxTotal];
  return btoa(String.fromCharCode(...values.flatMap((value, index) => toTlv(index + 1, value))));
}

export interface FiscalData {
  fiscalQRString?: string;
  fiscalRefNo?: string;
}

type DeviceReply = Partial<Record<'Invoice' | 'Existing', { QRCode?: string; ControlCode?: string }>> & {
  receiptNumber?: string;
};

interface PortalReply {
  signedQRCode?: string;
  irn?: string;
  0?: { govt_response?: { SignedQRCode?: string; Irn?: string } };
}

/** What a receipt shows of the order's fiscal reply: a fiscal device's is text, the tax portal's a record. */
export function fiscalDataOf(reply: unknown, receiptPortal: string): FiscalData {
  if (!reply) return {};
  if (typeof reply !== 'string') {
    const { signedQRCode, irn, 0: first } = reply as PortalReply;
    const reference = irn || first?.govt_response?.Irn;
    return {
      fiscalQRString: signedQRCode || first?.govt_response?.SignedQRCode,
      fiscalRefNo:
        reference &&
        [0, 16, 32]
          .map((at) => reference.slice(at, at + 16))
          .concat(reference.slice(48))
          .join(' '),
    };
  }
  const message = String(parseJson<{ Message?: string }>(reply)?.Message);
  const after = (marker: string) =>
    message.startsWith(marker) ? parseJson<DeviceReply>(message.slice(marker.length)) : undefined;
  const receiptNumber = after('VFMS_Fiscal')?.receiptNumber;
  if (receiptNumber) return { fiscalQRString: `${receiptPortal}/receipt-form/${receiptNumber}` };
  const { Invoice, Existing } = after('TevinTims_Fiscal') ?? {};
  return {
    fiscalQRString: Invoice?.QRCode || Existing?.QRCode,
    fiscalRefNo: Invoice?.ControlCode || Existing?.ControlCode,
  };
}
