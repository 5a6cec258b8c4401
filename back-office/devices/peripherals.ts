/*
 * Answers the calls about print templates, the choices for messages and e-mail, and cloud
 * printing. The cloud link is kept in two places: the outlet names the terminal that prints for
 * it, and each device has its own `print_via_cloudserver` switch. `linkOutlet` writes both, while
 * a device can later change its own switch alone.
 */
import { outlets } from '../company/tables.ts';
import { logins } from '../core/login.ts';
import { paths, refuse, type Call } from '../core/paths.ts';
import { asList, asText } from '../core/values.ts';
import { printTemplates, virtualDevices } from '../printers/tables.ts';
import { devices, terminals } from './tables.ts';

const CLOUD_PRINT_RIGHT = '354';
const SENDERS = ['receipts@brindlecove.example', 'accounts@brindlecove.example'];

function templatesById(call: Call): object {
  // Ids without a template drop out here. As the answer is keyed by id, a repeated id gives one
  // entry.
  const found = asList(call.data).flatMap((id) => printTemplates.get(asText(id)) ?? []);
  return { data: Object.fromEntries(found.map((template) => [template.templateunkid, template])) };
}

/** Devices at the outlet follow its new link, as those that hear of it do by themselves. */
function linkOutlet(call: Call): void {
  const id = call.text('terminalunkid');
  // An empty id takes the link away: the outlet's terminal name becomes empty and the devices go
  // to '0'. An unknown id is refused before anything is saved.
  const terminal = id ? (terminals.get(id) ?? refuse('This terminal is not known.')) : undefined;
  const { outlet } = call;
  outlets.save({
    ...outlet,
    cloudserver_terminalunkid: id,
    cloudserver_terminal_name: terminal?.terminal_name ?? '',
  });
  // The devices of an outlet are found through its logins. Two logins on one device just save the
  // same value twice.
  for (const login of logins.all({ outlet: outlet.outletunkid })) setWish(login.device, !!terminal);
}

function setWish(deviceId: string | undefined, viaCloud: boolean): void {
  const device = devices.get(deviceId);
  if (device) devices.save({ ...device, print_via_cloudserver: viaCloud ? '1' : '0' });
}

paths({
  'combolist/printingtemplate': {
    run: () => ({
      data: printTemplates
        .all()
        .map(({ templateunkid, template_name, type }) => ({ templateunkid, template_name, type })),
    }),
  },
  'combolist/smsprovider': {
    run: () => ({ data: [{ providerdetailunkid: '1', providername: 'Demo outbox' }] }),
  },
  'combolist/emailaddress': {
    run: () => ({
      data: SENDERS.map((emailaddress, index) => ({ emailunkid: `${index + 1}`, emailaddress })),
    }),
  },
  'combolist/smsemailtemplate': {
    run: () => ({
      data: [
        { templateunkid: '1', template_name: 'Link to the receipt', template_type: 'SMS' },
        { templateunkid: '2', template_name: 'Receipt by e-mail', template_type: 'EMAIL' },
      ],
    }),
  },
  'terminalapp/devicelist': { run: () => ({ data: virtualDevices.all() }) },
  'terminalapp/gettemplateid': { ok: 'Success', run: templatesById },
  'terminalapp/linkOutletCloudPrint': { ok: 'Success', right: CLOUD_PRINT_RIGHT, run: linkOutlet },
  'terminalapp/getLinkedOutletCloudPrintCount': {
    ok: 'Success',
    // Outlets whose link was taken away hold an empty id, so an empty search would count them as
    // linked; '-' keeps them out.
    run: (c) => ({ data: outlets.all({ cloudserver_terminalunkid: c.text('terminalunkid') || '-' }).length }),
  },
  'terminalapp/checkOutletCloudPrintStatus': {
    ok: 'Success',
    run: (c) => ({ data: { cloudserver_terminalunkid: c.outlet.cloudserver_terminalunkid } }),
  },
  'terminalapp/editDeviceOutletcloudPrint': {
    ok: 'Success',
    right: CLOUD_PRINT_RIGHT,
    // Only the boolean `true` switches it on; the text "true" or the number 1 switches it off.
    run: (c) => setWish(c.login?.device, c.args['printViaCloudServer'] === true),
  },
});
