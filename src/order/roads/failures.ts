import { inject, Injectable } from '@angular/core';
import { memberOf } from '../../core/api/http.ts';
import { RequestError } from '../../core/api/server-reply.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { escapeHtml } from '../../ui/html.ts';

/** The sentence that a reply or an error carries in `data.message` or `message`; else the empty text. */
export function messageOf(failure: unknown): string {
  const messages = [memberOf(memberOf(failure, 'data'), 'message'), memberOf(failure, 'message')];
  return messages.find((message): message is string => typeof message === 'string' && message !== '') ?? '';
}

/** The request got no answer, so it may or may not have been carried out. */
export const isUnanswered = (error: unknown): boolean => error instanceof RequestError && error.status === 0;

/** How the roads tell of what went wrong. */
@Injectable({ providedIn: 'root' })
export class Failures {
  private readonly databaseService = inject(DatabaseService);
  private readonly zqAlert = inject(AlertService);

  readonly log = (error: unknown): undefined =>
    void this.databaseService.logIt('ERROR', error, 'ORDEROPERATION');

  /** For what follows a success: a step that throws stops neither the others nor the road. */
  onlyLog(...steps: (() => unknown)[]): void {
    for (const step of steps) {
      try {
        step();
      } catch (error) {
        this.log(error);
      }
    }
  }

  /** `message` is plain text. */
  tell(title: string, message: string): void {
    void this.zqAlert.showAlertMessage(title, escapeHtml(message));
  }

  /** Tells the user why, and gives the value to reject with. */
  refusal(title: string, message: string): false {
    this.tell(title, message);
    return false;
  }

  noInternet(): false {
    return this.refusal('No Internet', 'Please check your internet connection and try again!');
  }
}
