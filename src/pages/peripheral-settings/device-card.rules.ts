/*
 * Turns the stored devices of one kind into the texts of their cards: icon, title, detail lines
 * and template lines. A table decides which details belong to a connection method or kind, and the
 * caller supplies lookups that turn the ids of templates and virtual devices into names. Nothing
 * is stored or changed here, so cards can be built anew at each drawing.
 */
import type { PeripheralDevice } from '../../core/records/master-data.ts';
import {
  allTemplateSame,
  settingOf,
  TEMPLATE_ORDER_TYPES,
  templateFields,
  templateUses,
} from '../../services/peripherals/device-templates.ts';
import {
  FIXED_METHODS,
  hasVirtualDevice,
  type KindEntry,
  PrinterCatalog,
} from '../../services/peripherals/printer-catalog.ts';

type Line = [label: string, value: string];

export interface DeviceCard {
  /**
   * The stored object itself, not a copy, so a card's buttons can act on exactly this device.
   */
  device: PeripheralDevice;
  icon: string;
  title: string;
  details: Line[];
  templates: Line[];
}

/**
 * An unknown id may give undefined; the card then shows an empty value.
 */
export interface Names {
  template(id: string): string | undefined;
  virtualDevice(id: string): string | undefined;
}

const NAMED = ['BLUETOOTH', 'VELTRASERVICE', 'NATIVEPRINTING', 'ZQPV2'];
const DIRECT = ['NETWORKPRINTING', 'BLUETOOTH'];

/** Label, field, and the connection methods or kinds that show it. */
const DETAILS: [string, string, string[]][] = [
  ['Printer Name : ', 'devicename', NAMED],
  ['Virtual Device : ', 'deviceunkid', NAMED],
  ['Printer Ip : ', 'deviceip', ['NETWORKPRINTING', 'VELTRASERVICE']],
  ['Bluetooth Address :', 'deviceaddress', ['BLUETOOTH']],
  ['Enable Text Print : ', 'isTextPrint', DIRECT],
  ['Paper Width (In inches) : ', 'inch', DIRECT],
  ['No. Of Characters in line : ', 'totalCharacters', DIRECT],
  ['Fiscal IP : ', 'fiscalip', ['FISCALPRINTER']],
  ['Fiscal Port : ', 'fiscalport', ['FISCALPRINTER']],
  ['Fiscal Url : ', 'url', ['FISCALPRINTER']],
  ['Port : ', 'port', ['POLEDISPLAY']],
];

export function deviceCards(
  devices: readonly PeripheralDevice[],
  kind: KindEntry,
  names: Names,
): DeviceCard[] {
  return devices.flatMap((device) => {
    if (device.devicetype !== kind.type) return [];
    // A kind with a fixed method is its own source of icon and title. Others are looked up by
    // connection type; an unknown one gets the kind's icon and an empty title.
    const method = FIXED_METHODS[kind.type]
      ? kind
      : PrinterCatalog.printerTypeList.find(({ type }) => type === device['connectiontype']);
    return {
      device,
      icon: method?.image ?? kind.image,
      title: method?.name ?? '',
      details: detailLines(device, names),
      templates: templateLines(device, names),
    };
  });
}

function detailLines(device: PeripheralDevice, names: Names): Line[] {
  const valueOf = (field: string) => {
    // Turned into a boolean first, so a missing setting reads 'false' and not an empty text.
    if (field === 'isTextPrint') return String(!!device[field]);
    return field === 'deviceunkid'
      ? (names.virtualDevice(settingOf(device, field)) ?? '')
      : settingOf(device, field);
  };
  // Either the connection or the kind is enough. A printer on NETWORKPRINTING gets its IP, text
  // print, paper width and characters per line, but no printer name.
  return DETAILS.filter(
    ([, , shownFor]) =>
      shownFor.includes(settingOf(device, 'connectiontype')) || shownFor.includes(device.devicetype),
  )
    .filter(([, field]) => field !== 'deviceunkid' || hasVirtualDevice(device.devicetype))
    .map(([label, field]) => [label, valueOf(field)]);
}

function templateLines(device: PeripheralDevice, names: Names): Line[] {
  const same = allTemplateSame(device);
  return templateUses(device.devicetype).flatMap((use): Line[] => {
    // Names are paired with labels by position below, so templateFields must keep the order of
    // TEMPLATE_ORDER_TYPES.
    const chosen = templateFields(use).map((field) => names.template(settingOf(device, field)) ?? '');
    const isCheck = use === 'guestcheck';
    // When all order types share a template, the first one speaks for them in a single line.
    if (same) return [[isCheck ? 'All Order Type Guest Check: ' : 'All Order Type : ', chosen[0]]];
    return TEMPLATE_ORDER_TYPES.map(({ label }, at) => [
      `${label}${isCheck ? ' Guest Check' : ''} : `,
      chosen[at],
    ]);
  });
}
