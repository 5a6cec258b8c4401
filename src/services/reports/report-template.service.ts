/*
 * Reads, changes, decrypts and exports the column templates of reports through the back office.
 * Configurations arrive as JSON text: getTemplateList and getDecryptedTemplate parse it, while
 * getTemplate hands it on as text. Saving, marking as default and decrypting share one private
 * method for sending and for checking the reply. The export makes no API call but posts a form
 * into a popup window.
 */
import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { submitForm } from '../../core/api/downloads.ts';
import { accepted, messageOf, Refusal } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { SureSending } from '../../core/api/sure-sending.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Flag, type Id, sameId } from '../../core/records/values.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import type { ReportTemplate, ReportTemplateConfig, TemplateSaveRequest } from './report-records.ts';

const EXPORT_WINDOW = 'Export Template';
const EXPORT_WINDOW_MS = 4000;

/** `templateunkid` is that of an added one; `used` says that a deleted one had to stay. */
export interface SavedTemplate {
  templateunkid?: Id;
  used?: Flag;
}

/**
 * Throws on text that isn't valid JSON, so one broken row makes the whole template list fail.
 */
const configOf = (json: string) => JSON.parse(json) as ReportTemplateConfig;

/** A report's saved column templates. A run names only the id of one; the back office applies it. */
@Injectable({ providedIn: 'root' })
export class ReportTemplateService {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly zqAlert = inject(AlertService);

  async getTemplateList(privilegeunkid: string): Promise<ReportTemplate[]> {
    const reply: unknown = await this.API.doGet({ url: 'report/getTemplateList', data: { privilegeunkid } });
    // A good reply is the bare array; anything else is taken as a refusal and carries its message.
    if (!Array.isArray(reply)) throw new Refusal(messageOf(reply), reply);
    return (reply as ReportTemplate<string>[]).map((row) => ({
      ...row,
      reportconfig: configOf(row.reportconfig),
    }));
  }

  async getTemplate(templateunkid: Id): Promise<ReportTemplate<string>> {
    const reply = await this.API.doGet<unknown, ReportTemplate<string>>({
      url: 'report/getTemplate',
      data: { templateunkid },
    });
    if (!reply?.reportconfig) throw new Refusal(messageOf(reply), reply);
    return reply;
  }

  /** The attempts to save one template of a report. */
  saving(privilegeunkid: string): SureSending<TemplateSaveRequest, SavedTemplate> {
    // Takes two functions: one sends the request, the other looks in the current template list for
    // its effect.
    return new SureSending(
      (request) => this.write<SavedTemplate>('report/save', request),
      async ({ action, templateunkid, name, reportconfig = '{}' }) => {
        const templates = await this.getTemplateList(privilegeunkid);
        // Parsing the sent text and writing it again evens out spacing, but a different order of
        // keys still counts as a difference.
        const isSent = (row: ReportTemplate) =>
          row.name === name && JSON.stringify(row.reportconfig) === JSON.stringify(configOf(reportconfig));
        const isOwn = (row: ReportTemplate) => sameId(row.templateunkid, templateunkid);
        // Gives an empty object once the template is gone and false while it is still listed.
        if (action === 'DELETE') return !templates.some(isOwn) && {};
        return templates.find((row) => isSent(row) && (action === 'ADD' || isOwn(row)));
      },
    );
  }

  async setMarkAsDefault(request: {
    templateunkid: Id;
    privilegeunkid: string;
    isdefault: boolean;
  }): Promise<void> {
    await this.write('report/updatemarkasdefault', request);
  }

  /** `reportconfig` is the `json_data` of an exported file, which only the back office can read. */
  async getDecryptedTemplate(request: {
    templateunkid: Id;
    reportconfig: unknown;
  }): Promise<ReportTemplateConfig> {
    return configOf(
      (await this.write<{ jsondata: string }>('report/get_decrypted_template', request)).jsondata,
    );
  }

  /** The back office answers with the file, in a window that is only there to take it. */
  exportTemplate(data: string, templatename: string): void {
    const target = window.open('', EXPORT_WINDOW);
    // A blocked popup gives null, so `closed` is undefined here; the test catches that as well as
    // a window already closed.
    if (target?.closed !== false) {
      void this.zqAlert.showAlertMessage(
        'Alert',
        'Please allow popups in order to run some features properly.',
      );
      return;
    }
    const fields = { acid: this.storage.getRaw('acid') ?? '', data: JSON.stringify({ data, templatename }) };
    // The form finds the popup by its window name, so it must be the name that window.open was
    // given.
    submitForm(`${this.API.apiUrl}servicecontroller/export_template`, fields, EXPORT_WINDOW);
    setTimeout(() => target.close(), EXPORT_WINDOW_MS);
  }

  private async write<Extra>(url: string, request: object): Promise<Extra> {
    return accepted(await this.API.doPostArray<unknown, Extra>(tunnel(url, request)));
  }
}
