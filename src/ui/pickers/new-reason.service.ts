/*
 * Prompts for a reason, sends it to the back office, stores it on the device and hands it to the
 * caller as a row. `ask` runs the prompt, `add` does the sending and sorts the result into a row,
 * 'refused' or 'failed'. A failure leads back to `ask` with the typed text and the same `Adding`,
 * while a refusal ends the matter without calling `added`.
 */
import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { SureSending } from '../../core/api/sure-sending.ts';
import { RequestError } from '../../core/api/server-reply.ts';
import type { ChoiceRow } from '../../core/choice-row.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { Reason } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../alert/alert.service.ts';
import { LoaderService } from '../loader/loader.service.ts';

/**
 * Sends a reason's name; the reply's `message` tells whether it was taken.
 */
type Adding = SureSending<string, { message: string; data: Reason }>;

/** Lets the user add a reason that the list lacks, at the back office and on this device. */
@Injectable({ providedIn: 'root' })
export class NewReasonService {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);

  /**
   * Callers leave out `adding`. It is passed on from one attempt to the next, so that a retry goes
   * through the same sender instead of a fresh one.
   */
  ask(
    reasontype: number | undefined,
    added: (row: ChoiceRow) => void,
    typed = '',
    adding = this.sendingOf(reasontype),
  ): void {
    const save = async (reasonname: string) => {
      const outcome = await this.add(reasonname, adding);
      if (outcome === 'failed') this.ask(reasontype, added, reasonname, adding);
      else if (outcome !== 'refused') added(outcome);
    };
    const handler = ({ remark }: Record<string, string>) => {
      // Spaces alone count as blank, but a remark that passes is sent as typed, with any spaces
      // around it.
      const blank = !remark.trim();
      if (blank) this.zqAlert.showNotification('Please enter void remark.');
      else void save(remark);
      return !blank;
    };
    const title = text('front_common.lbl_Voidremark');
    const input = { name: 'remark', placeholder: title, value: typed };
    this.zqAlert.showPrompt(title, '', [input], [{ text: 'Cancel' }, { text: 'Save', handler }]);
  }

  /** Tells the user when it didn't work; only "failed" is worth another try. */
  private async add(reasonname: string, adding: Adding): Promise<ChoiceRow | 'refused' | 'failed'> {
    // Checked before sending. It counts as refused, so the prompt doesn't come back.
    if (!this.internetService.isInternetConnected()) {
      const message = 'You need internet connection to perform this action.';
      void this.zqAlert.showAlertMessage('No Internet Connection', message);
      return 'refused';
    }
    try {
      // The loader covers the sending alone; the messages below come after it has ended.
      const reply = await this.loader.during(() => adding.send(reasonname));
      if (reply.message === 'Success') return this.keep(reply.data);
      if (reply.message === 'Duplicate') void this.zqAlert.showAlertMessage('Warning', text('common.lbl4'));
      else this.zqAlert.showNotification(text('front_common.lbl_reason_not_saved'));
      return 'refused';
    } catch (error) {
      // Just request errors lead to another try; anything else is thrown on.
      if (!(error instanceof RequestError)) throw error;
      this.zqAlert.showNotification(text('front_common.lbl_reason_not_saved'));
      return 'failed';
    }
  }

  private sendingOf(reasontype?: number): Adding {
    // The first function posts the reason. The second finds out whether it is stored already, by
    // looking for exactly the same name in the list of this type, and words a find like a
    // successful reply, so `add` treats both alike.
    return new SureSending(
      (reasonname) => this.API.doPost<Reason>(tunnel('reason/add', { reasonname, reasontype })),
      async (reasonname) => {
        const { data } = await this.API.doPost<Reason[]>(tunnel('reason/getreasonlist', { id: reasontype }));
        const stored = data.find(({ reason_name }) => reason_name === reasonname);
        return stored && { message: 'Success', data: stored };
      },
    );
  }

  private keep(reason: Reason): ChoiceRow {
    // Spreads the stored reasons first, so the others survive. They are keyed by id, so the same
    // id replaces its entry, and spreading nothing is harmless when none are stored yet.
    this.storage.add('APP_reason', { ...this.storage.read('APP_reason'), [reason.reasonunkid]: reason });
    return { id: reason.reasonunkid, value: reason.reason_name };
  }
}
