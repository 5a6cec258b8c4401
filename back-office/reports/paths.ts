/*
 * Registers the paths by which reports are listed, answered, drawn as pages and turned into files.
 * The loop over the catalogue gives reports their paths, and the table at the end adds the lists,
 * the favourites, the drawing and the spreadsheet export. Drawing and export work on the data that
 * a request carries and do not answer the report again, so they show what the caller was given
 * before.
 */
import { zipSync } from 'fflate';
import { Privilege } from '../../src/core/privileges.ts';
import { company, sendMessage, users } from '../company/tables.ts';
import { dateText } from '../core/clock.ts';
import { Content, html } from '../core/files.ts';
import { hasRight } from '../core/login.ts';
import { paths, refuse, type Call } from '../core/paths.ts';
import { query } from '../core/store.ts';
import { asFields, asList, asText, parsed } from '../core/values.ts';
import { answerReport } from './answer.ts';
import { type Report, REPORTS } from './catalogue.ts';
import { drawCustomBill, isBillTemplate } from './custom-bill.ts';
import { cashierReports, FILTER_FIELDS, reportGroups } from './definitions.ts';
import { drawPage, type Frame, isReportData } from './page.ts';
import { drawSheet, isSheetTemplate } from './sheet.ts';
import { reportSpreadsheet, spreadsheet } from './spreadsheet.ts';

const right = Privilege.reports;
const [TAX_RETURN, ACCOUNTING_POSTING] = ['167', '353'];

/** The page for report data under a template. Each form of template has its drawing here. */
function draw(data: unknown, template: unknown, frame: Frame): string {
  // The data is looked at before the template: what passes as report data is drawn from its own
  // columns, whatever template came with it. Only other data needs a template, and there a known
  // bill name wins over a list of columns.
  if (isReportData(data)) return drawPage(data, frame);
  if (isBillTemplate(asFields(parsed(template))['name'])) return drawCustomBill(data);
  return isSheetTemplate(template) ? drawSheet(data, template) : refuse('This report template is not known.');
}

function view({ args }: Call): Content {
  const title = asFields(parsed(args['labelsjson']))['reportName'];
  return html(
    draw(args['jsondataForm'], args['mrt'], {
      title,
      header: args['filterdata'],
      formats: args['textFormats'],
    }),
  );
}

function htmlData({ args }: Call): object {
  const frame = { title: args['reportName'], header: args['commonFilter'], formats: args['textFormats'] };
  // Without template data the name alone stands in as a template. That is enough for `draw` to
  // recognise a bill, and having no `columns` it cannot pass for a sheet.
  return { response: draw(args['reportData'], args['mrtData'] ?? { name: args['mrtName'] }, frame) };
}

/** Always a file, for a refused report too: any other reply would take the place of the application. */
function download(call: Call): Content {
  const name = call.text('op');
  if (Array.isArray(call.data)) return spreadsheet(name, asList(call.data).map(asFields));
  const reply = asFields(call.args['reportData']);
  // The report paths answer under `report_data`, so a whole reply can be sent back here. Without
  // that field the arguments themselves are tried as report data, and if they do not fit, the file
  // holds one heading with the reply's message below it.
  const data = reply['report_data'] ?? call.args;
  if (isReportData(data)) return reportSpreadsheet(name, data);
  return spreadsheet(name, [{ 'The report could not be made': asText(reply['message']) }]);
}

function taxReturn(report: Report, call: Call): Content {
  // Only the bytes are used, because the archive entry gives the workbook its name.
  const { bytes } = reportSpreadsheet('', answerReport(report, call));
  return new Content('application/zip', Buffer.from(zipSync({ 'Taxes.xlsx': bytes })));
}

function postDay(report: Report, call: Call): object | undefined {
  const details = answerReport(report, call);
  // A request for the data alone ends here, before any message is sent.
  if (call.text('downloadDataOnly') === '1') return { downloadDataOnly: '1', response_data: details };
  const subject = `${call.outlet.outlet_name}, ${call.text('fromdate')}`;
  return void sendMessage({
    channel: 'ACCOUNTING',
    to: company().companyname,
    subject,
    text: 'The day was posted.',
    details,
  });
}

function markFavourite({ user, args }: Call): object | undefined {
  const id = asText(args['privilegeunkid']);
  if (!REPORTS.some((report) => report.id === id)) return { status: 'Failure' };
  // The id is taken out first and put back only for status '1', so marking twice keeps it once:
  // '17,107' with 17 marked becomes '107,17'.
  const others = user.favouriteids.split(',').filter((other) => other && other !== id);
  return void users.save({
    ...user,
    favouriteids: [...others, ...(args['status'] === '1' ? [id] : [])].join(),
  });
}

/**
 * The minimum of an empty table is still one row, holding null, and then today's date gives the
 * year.
 */
const firstYear = () =>
  (query<{ day: string | null }>('SELECT min(day) AS day FROM folio')[0].day ?? dateText()).slice(0, 4);

/** Without the right, a user's lists are empty. */
const listed = (list: (user: Call['user']) => object[]) => ({
  // The list travels as JSON text inside the reply, so a caller has to parse `data` once more.
  run: ({ user }: Call) => ({ data: JSON.stringify(hasRight(user, right) ? list(user) : []) }),
});

for (const report of REPORTS) {
  const path = `report/${report.name}`;
  if (report.id === TAX_RETURN)
    paths({ 'servicecontroller/exportgst': { right, bare: true, run: (c) => taxReturn(report, c) } });
  else if (report.id === ACCOUNTING_POSTING) paths({ [path]: { right, run: (c) => postDay(report, c) } });
  else paths({ [path]: { right, run: (c) => ({ report_data: answerReport(report, c) }) } });
}

paths({
  'report/getMasterReportList': listed(reportGroups),
  'report/getCashiertReportList': listed(cashierReports),
  'report/reportGroupFieldsList': listed(() => FILTER_FIELDS),
  'report/favourite': { right, run: markFavourite },
  'report/getcompanycreatedyear': { run: () => ({ year: firstYear() }) },
  // Stock is booked with its document, so nothing ever waits.
  'report/getInvQueueStatus': { run: () => ({ data: false }) },
  '/reportingtool/viewer.php': { open: true, bare: true, run: view },
  'servicecontroller/getHtmlData': { ok: 'Success', run: htmlData },
  'servicecontroller/getMrt': {
    // A bill template consists of its name alone, which is all that `draw` looks at to choose the
    // bill.
    run: ({ args }) =>
      isBillTemplate(args['mrtname'])
        ? { mrt: JSON.stringify({ name: args['mrtname'] }) }
        : refuse('This report template is not known.'),
  },
  'servicecontroller/xlsexport': { bare: true, run: download },
});
