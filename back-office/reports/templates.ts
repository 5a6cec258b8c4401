/*
 * Stores report templates and answers the paths that list, read, save, delete and export them. A
 * layout is kept as the very text that was sent: checkedConfig parses it only to test it, and
 * configOf parses it again when a report needs it. Every template belongs to one report through
 * its privilegeunkid, which also bounds the search for the default one.
 */
import { Privilege } from '../../src/core/privileges.ts';
import type { ReportTemplate, ReportTemplateConfig } from '../../src/services/reports/report-records.ts';
import { Content } from '../core/files.ts';
import { paths, refuse, type Call } from '../core/paths.ts';
import { table } from '../core/store.ts';
import { asFields, isFields, parsed } from '../core/values.ts';
import { REPORTS } from './catalogue.ts';
import { fileName } from './spreadsheet.ts';

const templates = table<ReportTemplate<string> & { privilegeunkid: string }, 'templateunkid'>(
  'report_template',
  'templateunkid',
);
const right = Privilege.reports;

const templateOf = (call: Call) =>
  templates.get(call.text('templateunkid')) ?? refuse('This template is not known.');

/** Nothing for a report's own layout, and for a template of another report. */
export function configOf(templateId: string, reportId: string): ReportTemplateConfig | undefined {
  const template = templates.get(templateId);
  return template?.privilegeunkid === reportId
    ? (JSON.parse(template.reportconfig) as ReportTemplateConfig)
    : undefined;
}

function checkedConfig(call: Call): string {
  // An empty list of columns passes, since every() is true for it. The text goes back unchanged,
  // so fields beside the columns are kept too.
  const { columns } = asFields(parsed(call.text('reportconfig')));
  return Array.isArray(columns) && columns.every(isFields)
    ? call.text('reportconfig')
    : refuse('This is no template.');
}

function save(call: Call): object | undefined {
  // Deleting comes before the fields are read, so that it needs no valid layout. The void makes
  // the answer undefined.
  if (call.text('action') === 'DELETE') return void templates.remove(call.text('templateunkid'));
  const fields = {
    name: call.text('name'),
    privilegeunkid: call.text('privilegeunkid'),
    reportconfig: checkedConfig(call),
  };
  // Any action but ADD and DELETE is an update: templateOf refuses an unknown id, and its row is
  // spread first so that isdefault survives.
  const saved =
    call.text('action') === 'ADD'
      ? templates.add({ ...fields, isdefault: 0 })
      : templates.save({ ...templateOf(call), ...fields });
  return { templateunkid: saved.templateunkid };
}

function markAsDefault(call: Call): void {
  const marked = templateOf(call);
  const isdefault = call.args['isdefault'] === true ? 1 : 0;
  // Setting the mark first clears it on all templates of the report, so that one default is left.
  // Taking it away touches this template only.
  if (isdefault)
    for (const other of templates.all({ privilegeunkid: marked.privilegeunkid }))
      templates.save({ ...other, isdefault: 0 });
  templates.save({ ...marked, isdefault });
}

const customReports = () =>
  templates.all().map(({ templateunkid: id, name, privilegeunkid: privilege }) => {
    return {
      id,
      name,
      reportname: name,
      privilege,
      action: REPORTS.find((report) => report.id === privilege)?.name,
    };
  });

paths({
  'combolist/customreport': { run: () => ({ data: customReports() }) },
  'report/getTemplateList': {
    right,
    bare: true,
    run: (c) => templates.all({ privilegeunkid: c.text('privilegeunkid') }),
  },
  'report/getTemplate': { right, bare: true, run: templateOf },
  'report/save': { right, once: true, run: save },
  'report/updatemarkasdefault': { right, run: markAsDefault },
  'report/get_decrypted_template': { right, run: (c) => ({ jsondata: checkedConfig(c) }) },
  'servicecontroller/export_template': {
    right,
    bare: true,
    run: (c) => new Content('application/json', c.text('data'), fileName(c.text('templatename'), 'json')),
  },
});
