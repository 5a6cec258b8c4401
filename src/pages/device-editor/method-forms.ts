/*
 * Describes as data which fields each connection method asks for, and moves their values between
 * the flat form and the nested device record. `METHOD_FORMS` is keyed by method id and put
 * together from small builders for the parts that recur. A dotted name stays one flat key in the
 * form; `readField` takes its value out of the record and `recordOf` puts it back, so both must
 * split names alike. The names are also the keys of saved devices, and the device rules drop them
 * from a stored row before writing the chosen method's values, so renaming one loses what was
 * stored under it.
 */
import type { ChoiceRow } from '../../core/choice-row.ts';
import { POLE_TEXTS } from '../../services/peripherals/pole-texts.ts';
import { PrinterCatalog } from '../../services/peripherals/printer-catalog.ts';

export type MethodValues = Record<string, string | number | boolean | boolean[]>;

/** The choices that the back office has to be asked for. */
export type ListName = 'authCodes' | 'providers' | 'smsTemplates' | 'emailTemplates' | 'senders';

/** One field of a connection method, named as in the device's record; "sms.provider" lies in the one
 * group of its list `sms`. All but tick boxes and copy lists are required while shown. */
export interface MethodField {
  name: string;
  label: string;
  /** "installed" and "paired" choose from the printers that the desktop or the phone has found. */
  input: 'text' | 'digits' | 'check' | 'select' | 'installed' | 'paired' | 'copies';
  options?: ChoiceRow[];
  list?: ListName;
  /**
   * Used when the record has no value, or null, for the field; without it the form starts from an
   * empty string.
   */
  initial?: MethodValues[string];
  /**
   * Without it the field is always shown. Hiding a field only lifts the requirement: its value
   * stays in the form and is still written by `recordOf`.
   */
  shown?(values: MethodValues): boolean;
}

const typed = (name: string, label: string, initial = ''): MethodField => ({
  name,
  label,
  input: 'text',
  initial,
});

/**
 * `choices` is split at spaces, so an id cannot contain one. The ids are text, while `initial` is
 * kept as given: an untouched baud rate is saved as the number 9600.
 */
function select(name: string, label: string, choices: string, initial?: MethodValues[string]): MethodField {
  return {
    name,
    label,
    input: 'select',
    options: choices.split(' ').map((id) => ({ id, value: id })),
    initial,
  };
}

/**
 * The tick box swaps two fields, so just one of `inch` and `totalCharacters` is shown and
 * required. The initial false of `inch` counts as not filled in, because only text and numbers
 * pass the check.
 */
const paper = (label: string): MethodField[] => [
  { name: 'isTextPrint', label: 'Enable Text Print', input: 'check', initial: false },
  { ...select('inch', label, '1 1.5 2 2.5 3.0 3.5 4', false), shown: (values) => !values['isTextPrint'] },
  {
    name: 'totalCharacters',
    label: 'No. of character in line',
    input: 'digits',
    shown: (values) => !!values['isTextPrint'],
  },
];

/**
 * Leaves `options` unset and names the list that has to be loaded instead.
 */
const listed = (name: string, label: string, list: ListName): MethodField => ({
  name,
  label,
  input: 'select',
  list,
});

/**
 * The prefix keeps fields of the same name apart, as in `sms.template` and `email.template`, and
 * tells `recordOf` which group they go into.
 */
const channel = (via: string, ...fields: MethodField[]): MethodField[] =>
  fields.map((field) => ({
    ...field,
    name: `${via}.${field.name}`,
    // Replaces any `shown` that the field came with.
    shown: (values) => values['send_via'] === via,
  }));

const BAUD_RATES = '9600 50 75 110 134 150 200 300 600 1200 1800 2400 4800 19200 38400 57600 115200';

export const METHOD_FORMS: Record<string, MethodField[]> = {
  os_native_printer: [{ name: 'devicename', label: 'Install Printer List', input: 'installed' }],
  bluetooth_printer: [
    { name: 'devicename', label: 'Printer Name', input: 'paired' },
    typed('deviceaddress', 'Bluetooth Address'),
    ...paper('Paper Width'),
  ],
  network_printer: [typed('deviceip', 'IP'), ...paper('Paper Width (In Inches)')],
  printer_service: [
    typed('deviceip', 'IP'),
    { name: 'devicename', label: 'Printer Name', input: 'installed' },
  ],
  cloud_service: [listed('terminal_auth_code', 'Terminal Auth Code', 'authCodes')],
  digital_receipt: [
    {
      name: 'send_via',
      label: 'Send Via',
      input: 'select',
      options: PrinterCatalog.sendVia.map(({ id, name }) => ({ id: name, value: id })),
    },
    ...channel(
      'sms',
      listed('provider', 'SMS Provider', 'providers'),
      listed('template', 'SMS Template', 'smsTemplates'),
    ),
    ...channel(
      'email',
      listed('from', 'Email From', 'senders'),
      typed('subject', 'Email Subject'),
      listed('template', 'Email Template', 'emailTemplates'),
      ...['cc', 'bcc'].map((name): MethodField => ({ name, label: name, input: 'copies', initial: [] })),
    ),
  ],
  com_port: [typed('bits_secons', 'Bits/Secons'), typed('data_bits', 'Data Bits')],
  fiscal_printer: [
    typed('fiscalip', 'Fiscal Service IP'),
    { name: 'fiscalport', label: 'Fiscal Service Port', input: 'digits' },
    typed('url', 'End Point URL'),
  ],
  pole_display: [
    select('port', 'Port', 'COM1 COM2 COM3 COM4 COM5 COM6 COM7 COM8'),
    select('baudRate', 'Bits/Second', BAUD_RATES, 9600),
    select('dataBit', 'Data Bits', '8 7 6 5', 8),
    select('parity', 'Parity', 'none even mark odd space', 'none'),
    select('stopBit', 'Stop Bits', '1 2', 1),
    typed('displayText', 'Display Text', POLE_TEXTS.displayText),
    typed('welcomeMsg', 'Welcome Message', POLE_TEXTS.welcomeMsg),
    typed('thankYouMsg', 'Thank You Message', POLE_TEXTS.thankYouMsg),
  ],
};

/**
 * For `sms.provider` and a record with sms: [{ provider: '1' }] this gives '1'. Only the first
 * group of a list is read; a missing device, list or group gives undefined.
 */
export function readField(device: Record<string, unknown> | undefined, name: string): unknown {
  const [list, member] = name.split('.') as [string, string?];
  return member ? (device?.[list] as Record<string, unknown>[] | undefined)?.[0]?.[member] : device?.[name];
}

/** The values as they stand in the device's record. */
export function recordOf(values: MethodValues): Record<string, unknown> {
  const record: Record<string, unknown> = {};
  for (const [name, value] of Object.entries(values)) {
    const [list, member] = name.split('.') as [string, string?];
    // The group built so far has to be spread into the new one, or each member would wipe out the
    // last: provider 1 and then template 4 become sms: [{ provider: '1', template: '4' }].
    const group = (record[list] as object[] | undefined)?.[0];
    record[list] = member ? [{ ...group, [member]: value }] : value;
  }
  return record;
}
