/*
 * Turns the filters of a report into a request and hands the result over as a spreadsheet, an
 * archive or a posting to the accounting system. `exportReport` looks up the fields and the road
 * in `EXPORT_REQUESTS`, while `SendJDEData` receives a finished request and first makes sure that
 * its day is closed. Files are handed over after a delay of `HAND_OVER_MS`, so a resolved promise
 * does not mean that the file is out.
 */
import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { offerFile } from '../../core/api/downloads.ts';
import { memberOf } from '../../core/api/http.ts';
import { isAccepted, messageOf, Refusal } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { WorkingDateService } from '../../core/dates/working-date.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { EXPORT_REQUESTS } from './export-requests.ts';
import type { FilterValues, ReportRequestInfo } from './report-records.ts';
import { HAND_OVER_MS, runOf } from './report-run.ts';
import { bodyOf, names } from './request-rules.ts';

const DAY_NOT_CLOSED =
  'It cannot be processed with a date since the selected date does not have a day close performed';
const POSTED = 'A request to post data to the JDE server has been accepted.';
const NOT_POSTED =
  'Data posting to the JDE server has failed. Detailed information can be found in your email.';

/** Reports that end in a file or in the accounting system instead of a page. */
@Injectable({ providedIn: 'root' })
export class ReportExportService {
  private readonly API = inject(ApiService);
  private readonly workingDateService = inject(WorkingDateService);
  private readonly zqAlert = inject(AlertService);
  private readonly failures = new Failures('REPORT');

  /** A refusal goes on to the spreadsheet service too, which answers for it. */
  async exportReport(values: FilterValues, reportId: string, url: string, action: string): Promise<void> {
    const request = EXPORT_REQUESTS[reportId];
    // An id without a row stops here, before anything is requested.
    if (!request) throw new Refusal('');
    const run = runOf(values);
    const data = bodyOf(request.body, run);
    // The file name uses the captions of the chosen month and year: March and 2024 give
    // GSTR1_March2024.zip.
    if (request.road === 'archive')
      return this.saveArchive(url, data, `GSTR1_${names('month')(run)}${names('year')(run)}.zip`);
    // A 'get' hands on the `report_data` of the reply, or null if there is none. A 'postArray'
    // hands on the whole reply together with the fields that were sent.
    const payload =
      request.road === 'get'
        ? (memberOf(await this.API.doGet({ url, data }), 'report_data') ?? null)
        : { reportData: await this.API.doPostArray(tunnel(url, data)), data };
    setTimeout(() => this.API.export(payload, action), HAND_OVER_MS);
  }

  /** Posts a closed day, or saves its data as a file. `data` is the request as JSON text. */
  async SendJDEData(data: string, { api }: Pick<ReportRequestInfo, 'api'>): Promise<void> {
    await this.requireClosed(String(memberOf(JSON.parse(data), 'fromdate')));
    const reply = await this.API.doPostJDE({ url: api, data });
    // Compared as text, so both 1 and '1' count. This is tested first, so a reply with data to
    // download brings no notice about posting.
    if (String(memberOf(reply, 'downloadDataOnly')) === '1')
      this.API.saveJsonToFile(memberOf(reply, 'response_data'), 'Data.json');
    else if (isAccepted(reply)) this.failures.tell('Success', POSTED);
    else this.failures.tell('Fail', NOT_POSTED);
  }

  private async saveArchive(url: string, data: object, fileName: string): Promise<void> {
    const bytes = await this.API.doExportGstReport({ url, data, isSingleHit: '1' }).catch(this.failures.log);
    // The failure was logged by the catch above; the user gets a general notice and the caller a
    // rejection with false.
    if (!bytes) {
      this.zqAlert.showNotification('Some thing went wrong');
      return Promise.reject(false);
    }
    // Bytes that do not begin with the zip mark 'PK' are read as a refusal, so that its message is
    // shown instead of being saved as an archive.
    if (!(bytes instanceof ArrayBuffer) || !isZip(bytes)) throw new Refusal(messageOf(bytes));
    setTimeout(() => offerFile(new Blob([bytes], { type: 'application/zip' }), fileName), HAND_OVER_MS);
  }

  private async requireClosed(day: string): Promise<void> {
    // Without a working date in force there is no day close to wait for.
    if (!this.workingDateService.isInForce) return;
    const { currentDate } = await this.workingDateService.fetchWorkingDate();
    if (!currentDate) return Promise.reject(this.failures.refusal('Error', 'Something went wrong.........!'));
    // Texts of the form year-month-day sort like the days themselves. With a current date of
    // 2024-03-05, a request for 2024-03-05 is refused and one for 2024-03-04 passes.
    if (currentDate.slice(0, 10) <= day)
      return Promise.reject(this.failures.refusal('Alert', DAY_NOT_CLOSED));
  }
}

/** A refusal arrives as bytes too. */
const isZip = (bytes: ArrayBuffer) => new TextDecoder().decode(bytes.slice(0, 2)) === 'PK';
