/*
 * Checks the device form's rules without a browser or a component: what blocks saving, which
 * connection methods and templates are offered, and what a saved device record holds. `filled`
 * makes a form as a user would leave it and `saved` turns it into a record, so a test can go from
 * stored row to form and back. The expected lists are compared in order, so the order in which the
 * rules check and offer things counts too.
 */
import type { PeripheralDevice } from '../../core/records/master-data.ts';
import { templateFields } from '../../services/peripherals/device-templates.ts';
import { PrinterCatalog } from '../../services/peripherals/printer-catalog.ts';
import {
  changeTemplateValue,
  type DeviceForm,
  deviceOf,
  formOf,
  methodsOf,
  problemsOf,
  templatesFor,
} from './device-form.rules.ts';
import type { MethodValues } from './method-forms.ts';

/**
 * Starts from `formOf`, lays `more` over the form's own fields and writes `values` into the chosen
 * method. With no method chosen there is no such entry, and the values go into a throwaway object.
 */
function filled(
  method: string,
  values: MethodValues,
  more: Partial<DeviceForm> = {},
  stored?: PeripheralDevice,
) {
  const form = { ...formOf(method, stored), ...more };
  Object.assign(form.methods[method] ?? {}, values);
  return form;
}
/**
 * The fixed address is only a fallback: the tests below expect the address typed into the network
 * form to replace it.
 */
const saved = (devicetype: string, form: DeviceForm, stored?: PeripheralDevice) =>
  deviceOf(form, { devicetype, connectiontype: 'NETWORKPRINTING', deviceip: 'localhost' }, stored);

/**
 * Leading zeros are allowed: 001 and 010 have at most three digits and count as 1 and 10, and the
 * text is saved as typed.
 */
const network = { deviceip: '192.168.001.010', inch: '3.0' };

// Each row gives the kind, the method, the values typed, other form fields and the names expected
// to be marked. Hidden fields are not required: with text print on, `totalCharacters` is asked for
// and `inch` is not; with `send_via` set to sms, the e-mail fields are left out.
it.each<[string, string, MethodValues, Partial<DeviceForm>, string[]]>([
  ['MINIREPORT', '', {}, {}, ['printer_type']],
  ['MINIREPORT', 'network_printer', network, {}, []],
  ['KOTPRINTER', 'network_printer', { deviceip: '10.0.0' }, {}, ['deviceip', 'inch', 'deviceunkid']],
  [
    'MINIREPORT',
    'network_printer',
    { deviceip: '1.2.3.256', isTextPrint: true },
    {},
    ['deviceip', 'totalCharacters'],
  ],
  [
    'MINIREPORT',
    'network_printer',
    { deviceip: '1.2.3.4', isTextPrint: true, totalCharacters: '48' },
    {},
    [],
  ],
  ['CASHDRAWER', 'network_printer', network, {}, ['cashdrawer_code_type']],
  ['CASHDRAWER', 'network_printer', network, { cashdrawer_code_type: 'customcdc' }, ['cashdrawer_code']],
  ['FISCALPRINTER', 'fiscal_printer', { fiscalip: 'till', fiscalport: '3041' }, {}, ['fiscalip', 'url']],
  ['POLEDISPLAY', 'pole_display', { welcomeMsg: '' }, {}, ['port', 'welcomeMsg']],
  ['MINIREPORT', 'digital_receipt', { send_via: 'sms', 'sms.provider': '1' }, {}, ['sms.template']],
])('%s by %s with %o %o lacks %o', (kind, method, values, more, marked) => {
  expect(Object.keys(problemsOf(kind, filled(method, values, more)))).toEqual(marked);
});

// A stored connection type that the desktop does not offer is added at the end; one that it does
// offer is not listed twice.
it.each([
  ['CASHDRAWER', undefined, 'VELTRASERVICE'],
  ['CASHDRAWER', 'NATIVEPRINTING', 'VELTRASERVICE,NATIVEPRINTING'],
  ['KOTPRINTER', 'NETWORKPRINTING', 'NATIVEPRINTING,NETWORKPRINTING'],
  ['KOTPRINTER', 'NATIVEPRINTING', 'NATIVEPRINTING'],
])('on a desktop, a %s by %s can be connected by %s', (kind, connectiontype, offered) => {
  const entry = PrinterCatalog.printerList.find(({ type }) => type === kind)!;
  const stored = connectiontype ? { devicetype: kind, connectiontype } : undefined;
  expect(
    methodsOf(entry, 'electron', stored)
      .map(({ type }) => type)
      .join(),
  ).toBe(offered);
});

// Type 1 has a preset code, which wins over the typed one; the custom type has none, so the typed
// code is saved.
it.each([
  ['1', '{27, 112, 1, 25, 250}'],
  ['customcdc', '{1, 2}'],
])('a drawer of type %s is opened by %s', (cashdrawer_code_type, cashdrawercode) => {
  const form = filled('network_printer', network, { cashdrawer_code_type, cashdrawer_code: '{1, 2}' });
  expect(saved('CASHDRAWER', form)).toMatchObject({
    cashdrawercode,
    deviceip: network.deviceip,
    deviceport: '8006',
  });
});

it('an older kitchen printer keeps its one template when only its address changes', () => {
  const kept = { devicetype: 'KOTPRINTER', kottemplate: '12', width: 30 };
  const stored = { ...kept, deviceip: '10.0.0.1', deviceaddress: 'AA', dineintemplate: '7' };
  // `width` belongs to no form and is carried over. `deviceaddress` is a field of another method
  // and `dineintemplate` a leftover display field, so both are dropped. The empty new template
  // fields are not added, since their presence would stop the row from printing by `kottemplate`.
  const device = saved('KOTPRINTER', filled('network_printer', network, {}, stored), stored);
  expect(device).toMatchObject({ ...kept, ...network });
  expect(Object.keys(device).filter((field) => /template|address/.test(field))).toEqual(['kottemplate']);
});

it('templates go from the default to the order types, and a device that differs opens that way again', () => {
  // Five receipt fields followed by five guest check fields, so position nine is the guest check
  // for delivery.
  const ids = (device: PeripheralDevice) =>
    [...templateFields('receipt'), ...templateFields('guestcheck')].map((field) => device[field]).join();
  const form = filled('network_printer', network, { defaults: { receipt: '5' } });
  expect(ids(saved('RECEIPTPRINTER', form))).toBe('5,5,5,5,5,,,,,');

  // Copies default 5 into the receipt fields; guest checks have no default, so theirs stay empty
  // until one is set by hand.
  changeTemplateValue(form, true);
  form.templates['deliveryguestchecktemplate'] = '6';
  const device = saved('RECEIPTPRINTER', form);
  expect(ids(device)).toBe('5,5,5,5,5,,,,6,');
  // Opening the saved device and saving it unchanged must give the same record.
  expect(saved('RECEIPTPRINTER', formOf('network_printer', device), device)).toEqual(device);
});

it.each([
  ['KOTPRINTER', 'kot', 'KOT'],
  ['CAPTAINPRINTER', 'kot', 'KOT,CAPTAIN'],
  ['CHECKERSPRINTER', 'checker', 'CHECKERSKOT,CHECKERS'],
  ['RECEIPTPRINTER', 'receipt', 'RECEIPT'],
  ['RECEIPTPRINTER', 'guestcheck', 'GUESTCHECK'],
] as const)('a %s is offered, as %s, %s', (kind, use, offered) => {
  // The list includes a row without a type and a LABEL row, neither of which these kinds may be
  // offered.
  const types = [undefined, 'KOT', 'CAPTAIN', 'CHECKERSKOT', 'CHECKERS', 'LABEL', 'RECEIPT', 'GUESTCHECK'];
  const all = types.map((type) => ({ templateunkid: '1', template_name: '', type }));
  const entry = PrinterCatalog.printerList.find(({ type }) => type === kind)!;
  expect(
    templatesFor(entry, use, all)
      .map(({ type }) => type)
      .join(),
  ).toBe(offered);
});
