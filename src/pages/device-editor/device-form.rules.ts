import type { PeripheralDevice } from '../../core/records/master-data.ts';
import type { TextKey } from '../../core/texts/text.ts';
import type { PlatformType } from '../../platform/app-platform.ts';
import {
  allTemplateSame,
  settingOf,
  templateFields,
  type TemplateUse,
  templateUses,
} from '../../services/peripherals/device-templates.ts';
import type { PrintTemplateOption } from '../../services/peripherals/peripheral.service.ts';
import {
  hasVirtualDevice,
  type KindEntry,
  type MethodEntry,
  methodsFor,
  PrinterCatalog,
} from '../../services/peripherals/printer-catalog.ts';
import { METHOD_FORMS, type MethodField, type MethodValues, readField, recordOf } from './method-forms.ts';

/** Everything that the editor holds of a device. */
export interface DeviceForm {
  /** The chosen method's form; empty while there is none. */
  printer_type: string;
  deviceunkid: string;
  cashdrawer_code_type: string;
  cashdrawer_code: string;
  /** Each method keeps what was typed into it. */
  methods: Record<string, MethodValues>;
  /** A template for each order type, not one for all. */
  order_type: boolean;
  defaults: Partial<Record<TemplateUse, string>>;
  /** By the device's template fields. */
  templates: Partial<Record<string, string>>;
}

export const CUSTOM_CODE = 'customcdc';
const SERVICE_PORT = '8006';
const REQUIRED: TextKey = 'front_common.lbl_required';
/** Template names and the like, which older settings pages left on the rows. */
const DISPLAY_FIELD =
  /^(type|allTemplateSame|virtualdevice|(dinein|takeaway|roomservice|delivery|nocharge)(gc)?template)$/;
const METHOD_FIELDS = new Set(
  Object.values(METHOD_FORMS).flatMap((form) => form.map(({ name }) => name.split('.')[0])),
);

export const ipv4Validator = (text: string): boolean =>
  /^\d{1,3}(\.\d{1,3}){3}$/.test(text) && text.split('.').every((part) => Number(part) <= 255);

/** What this terminal offers, and what a stored device has: another one or the back office may have set it up. */
export function methodsOf(
  { type }: KindEntry,
  platform: PlatformType,
  stored?: PeripheralDevice,
): MethodEntry[] {
  const offered = methodsFor(type, platform);
  const own = PrinterCatalog.printerTypeList.find(
    (method) => method.type === stored?.['connectiontype'] && METHOD_FORMS[method.id],
  );
  return own && !offered.includes(own) ? [...offered, own] : offered;
}

/** The form of a new device, or of a stored one that uses the method `formId`. */
export function formOf(formId: string, stored?: PeripheralDevice): DeviceForm {
  const valuesOf = (id: string, fields: MethodField[]) =>
    Object.fromEntries(
      fields.map(({ name, initial = '' }) => [
        name,
        (id === formId ? readField(stored, name) : null) ?? initial,
      ]),
    ) as MethodValues;
  const uses = templateUses(stored?.devicetype ?? '');
  const same = !stored || allTemplateSame(stored);
  return {
    printer_type: formId,
    deviceunkid: settingOf(stored, 'deviceunkid'),
    cashdrawer_code_type: settingOf(stored, 'cashdrawercodeType'),
    cashdrawer_code: settingOf(stored, 'cashdrawercode'),
    methods: Object.fromEntries(
      Object.entries(METHOD_FORMS).map(([id, fields]) => [id, valuesOf(id, fields)]),
    ),
    order_type: !same,
    defaults: Object.fromEntries(
      uses.map((use) => [use, same ? settingOf(stored, templateFields(use)[0]) : '']),
    ),
    templates: Object.fromEntries(
      uses.flatMap(templateFields).map((field) => [field, settingOf(stored, field)]),
    ),
  };
}

export function shownFields({ printer_type, methods }: DeviceForm): MethodField[] {
  return (METHOD_FORMS[printer_type] ?? []).filter((field) => field.shown?.(methods[printer_type]) ?? true);
}

/** What stands in the way of saving, by the field's name. */
export function problemsOf(kind: string, form: DeviceForm): Partial<Record<string, TextKey>> {
  if (!form.printer_type) return { printer_type: REQUIRED };
  const needed: [string, unknown][] = shownFields(form)
    .filter(({ input }) => input !== 'check' && input !== 'copies')
    .map(({ name }) => [name, form.methods[form.printer_type][name]]);
  if (hasVirtualDevice(kind)) needed.push(['deviceunkid', form.deviceunkid]);
  if (kind === 'CASHDRAWER') needed.push(['cashdrawer_code_type', form.cashdrawer_code_type]);
  if (kind === 'CASHDRAWER' && form.cashdrawer_code_type === CUSTOM_CODE)
    needed.push(['cashdrawer_code', form.cashdrawer_code]);

  const problems: Record<string, TextKey> = {};
  for (const [name, value] of needed) {
    const typed = typeof value === 'string' || typeof value === 'number' ? String(value) : '';
    if (!typed.trim()) problems[name] = REQUIRED;
    else if (name.endsWith('ip') && !ipv4Validator(typed)) problems[name] = 'terminal.lbl_address_needed';
  }
  return problems;
}

/** Switching to a template for each order type starts from the default, where there is one. */
export function changeTemplateValue(form: DeviceForm, byOrderType: boolean): void {
  form.order_type = byOrderType;
  if (!byOrderType) return;
  for (const [use, id] of Object.entries(form.defaults))
    if (id) for (const field of templateFields(use as TemplateUse)) form.templates[field] = id;
}

export function deviceOf(
  form: DeviceForm,
  fixed: { devicetype: string; connectiontype: string; deviceip: string },
  stored?: PeripheralDevice,
): PeripheralDevice {
  const unmanaged = Object.entries(stored ?? {}).filter(
    ([name]) => !METHOD_FIELDS.has(name) && !DISPLAY_FIELD.test(name),
  );
  const templates = templateUses(fixed.devicetype)
    .flatMap((use) =>
      templateFields(use).map((field) => [
        field,
        (form.order_type ? form.templates[field] : form.defaults[use]) ?? '',
      ]),
    )
    // An older row prints by its one `kottemplate` only as long as it lacks these fields.
    .filter(([field, id]) => id || !stored || field in stored);
  const preset = PrinterCatalog.cashDrawerList.find(({ id }) => id === form.cashdrawer_code_type)?.code;
  return {
    ...Object.fromEntries(unmanaged),
    ...fixed,
    deviceport: SERVICE_PORT,
    cashdrawercode: preset ?? form.cashdrawer_code,
    cashdrawercodeType: form.cashdrawer_code_type,
    deviceunkid: form.deviceunkid,
    ...recordOf(form.methods[form.printer_type]),
    ...(Object.fromEntries(templates) as object),
  };
}

const FURTHER_TYPES: Partial<Record<string, string>> = {
  CHECKERSPRINTER: 'CHECKERSKOT',
  CAPTAINPRINTER: 'KOT',
};

/** A kind takes the templates whose type stands in its name. */
export function templatesFor(
  kind: KindEntry,
  use: TemplateUse,
  all: PrintTemplateOption[],
): PrintTemplateOption[] {
  return all.filter(({ type }) =>
    use === 'guestcheck'
      ? type === 'GUESTCHECK'
      : typeof type === 'string' &&
        (type === FURTHER_TYPES[kind.type] || kind.name.toUpperCase().includes(type)),
  );
}
