/*
 * Tables of device kinds and connection methods, with lookups that narrow them by platform.
 * `methodsFor` matches a kind and a platform against the method rows, and `kindsOn` builds on it
 * to tell which kinds a platform can offer. Kinds in `FIXED_METHODS` bypass the method rows and
 * depend on the desktop alone. `PrinterCatalog` hands out the same arrays that the lookups read,
 * not copies, so they have to stay unchanged at run time.
 */
import type { PlatformType } from '../../platform/app-platform.ts';

/**
 * `as const` keeps each `type` a literal, and `PeripheralKind` is derived from these rows: a kind
 * added here can at once be used in the tables below. `kindsOn` lists it only when a method row or
 * `FIXED_METHODS` names it too. The order here is the order `kindsOn` gives.
 */
const printerList = [
  { type: 'KOTPRINTER', name: 'KOT Printer', image: 'restaurant-outline' },
  { type: 'RECEIPTPRINTER', name: 'Receipt Printer', image: 'receipt-outline' },
  { type: 'MINIREPORT', name: 'Mini Report Printer', image: 'document-text-outline' },
  { type: 'CASHDRAWER', name: 'Cash Drawer', image: 'cash-outline' },
  { type: 'CHECKERSPRINTER', name: 'Checkers Printer', image: 'checkmark-done-outline' },
  { type: 'FISCALPRINTER', name: 'Fiscal Printer', image: 'shield-checkmark-outline' },
  { type: 'LABELPRINTER', name: 'Label Printer', image: 'pricetag-outline' },
  { type: 'CAPTAINPRINTER', name: 'Captain Printer', image: 'person-outline' },
  { type: 'CUSTOMERDISPLAY', name: 'Customer Display', image: 'tv-outline' },
  { type: 'POLEDISPLAY', name: 'Pole Display', image: 'tv-outline' },
] as const;

export type KindEntry = (typeof printerList)[number];
export type PeripheralKind = KindEntry['type'];

export interface MethodEntry {
  /** The editor's form. */
  id: string;
  name: string;
  /** A device's `connectiontype`. */
  type: string;
  image: string;
  /**
   * A method is offered only when this list and `printer` both match; an empty one rules it out
   * everywhere.
   */
  platform: readonly PlatformType[];
  printer: readonly PeripheralKind[];
}

/**
 * The kinds that the native, Bluetooth and network methods share. CASHDRAWER is left out because
 * only some methods drive it, and their rows add it themselves.
 */
const PRINTERS = [
  'KOTPRINTER',
  'RECEIPTPRINTER',
  'MINIREPORT',
  'CHECKERSPRINTER',
  'LABELPRINTER',
  'CAPTAINPRINTER',
] as const;
const PHONES = ['android', 'ios'] as const;
/**
 * Spread into a row, it keeps the method in the table while `methodsFor` passes it over.
 */
const NOWHERE = { platform: [], printer: [] };

// prettier-ignore
const printerTypeList: readonly MethodEntry[] = [
  { id: 'os_native_printer', name: 'Windows Printer', type: 'NATIVEPRINTING', image: 'print-outline', platform: ['electron'], printer: PRINTERS },
  { id: 'bluetooth_printer', name: 'Bluetooth Printer', type: 'BLUETOOTH', image: 'bluetooth-outline', platform: PHONES, printer: PRINTERS },
  { id: 'network_printer', name: 'Network Printer', type: 'NETWORKPRINTING', image: 'wifi-outline', platform: PHONES, printer: [...PRINTERS, 'CASHDRAWER'] },
  { id: 'cloud_service', name: 'Cloud Printing Service', type: 'CLOUDPRINT', image: 'cloud-outline', ...NOWHERE },
  { id: 'printer_service', name: 'Printer Service', type: 'VELTRASERVICE', image: 'server-outline', platform: ['electron'], printer: ['CASHDRAWER'] },
  { id: 'zqpv2', name: 'ZQP v2.0', type: 'ZQPV2', image: 'server-outline', ...NOWHERE },
  { id: 'digital_receipt', name: 'Digital Receipt', type: 'DIGITALPRINT', image: 'mail-outline', ...NOWHERE },
  { id: 'com_port', name: 'COM Port', type: 'COMPORT', image: 'hardware-chip-outline', ...NOWHERE },
];

/** The vocabulary of peripherals. */
export const PrinterCatalog = {
  printerList,
  printerTypeList,
  /** `code` is the pulse; the last one's is typed in. */
  cashDrawerList: [
    { id: '0', name: 'Open Cash Drawer #1 (2 pins)', code: '{27, 112, 0, 25, 250}' },
    { id: '1', name: 'Open Cash Drawer #2 (5 pins)', code: '{27, 112, 1, 25, 250}' },
    { id: 'customcdc', name: 'Custom Cash Drawer Code', code: undefined },
  ],
  sendVia: [
    { id: 'Email', name: 'email' },
    { id: 'SMS', name: 'sms' },
  ],
};

/** Kinds of the desktop that have a form of their own in place of a connection method. */
export const FIXED_METHODS: Partial<Record<PeripheralKind, Pick<MethodEntry, 'id' | 'type'>>> = {
  FISCALPRINTER: { id: 'fiscal_printer', type: '' },
  POLEDISPLAY: { id: 'pole_display', type: 'POLEDISPLAY' },
};

/**
 * Keeps the table's order: RECEIPTPRINTER on android gives `bluetooth_printer`, then
 * `network_printer`, while CASHDRAWER on electron gives just `printer_service`. A kind from
 * `FIXED_METHODS` gives an empty list, so its form has to be taken from there.
 */
export const methodsFor = (kind: PeripheralKind, platform: PlatformType): MethodEntry[] =>
  printerTypeList.filter((method) => method.platform.includes(platform) && method.printer.includes(kind));

/**
 * `FIXED_METHODS` is asked first, since `methodsFor` finds nothing for its kinds and they would
 * drop out on the desktop too. For the others the number of methods decides, and zero counts as
 * no.
 */
export const kindsOn = (platform: PlatformType): KindEntry[] =>
  printerList.filter(({ type }) =>
    FIXED_METHODS[type] ? platform === 'electron' : methodsFor(type, platform).length,
  );

/** These print only the items that name their virtual device. */
export const hasVirtualDevice = (kind: string): boolean =>
  ['KOTPRINTER', 'CAPTAINPRINTER', 'LABELPRINTER'].includes(kind);
