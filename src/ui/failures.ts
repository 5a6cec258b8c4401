import { inject } from '@angular/core';
import { isFailure, messageOf, Refusal } from '../core/api/refusal.ts';
import { isEndedSession } from '../core/api/token-interceptor.ts';
import { DatabaseService } from '../core/database/database.service.ts';
import { escapeHtml } from '../core/html.ts';
import { text } from '../core/texts/text.ts';
import { AlertService } from './alert/alert.service.ts';
import { LoaderService } from './loader/loader.service.ts';

/** Plain texts, in place of "Warning" and "Something went wrong". */
export interface FailureWords {
  title?: string;
  /** For a failed request, and for a refusal that gives no reason. */
  fallback?: string;
}

/** What to tell the user of a failure: a refusal's reason, else the fallback. */
export function failureText(failure: unknown, fallback?: string): string {
  const reason = failure instanceof Refusal ? failure.message : '';
  return reason || (fallback ?? text('front_common.lbl_somethingwentwrong', 'Something went wrong'));
}

/**
 * Logs and tells what went wrong. Made where `inject` works, with the tag of its log entries:
 * `private readonly failures = new Failures('PRINT')`.
 */
export class Failures {
  private readonly databaseService = inject(DatabaseService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly tag: string;

  constructor(tag: string) {
    this.tag = tag;
  }

  /** For side work whose failure must stop nothing: `work().catch(this.failures.log)`. */
  readonly log = (error: unknown): undefined => {
    if (error) this.databaseService.logIt('ERROR', error, this.tag);
  };

  /** For what follows a success: a step that throws or rejects stops neither the others nor its caller. */
  onlyLog(...steps: (() => unknown)[]): void {
    for (const step of steps) {
      try {
        Promise.resolve(step()).catch(this.log);
      } catch (error) {
        this.log(error);
      }
    }
  }

  /** Nothing for an empty rejection; a refusal or failed request is logged and shown; a bug is thrown on. */
  report(failure: unknown, { title, fallback }: FailureWords = {}): undefined {
    if (!failure) return;
    if (!isFailure(failure)) throw failure;
    this.log(failure);
    if (isEndedSession(failure)) return;
    this.tell(title ?? text('front_common.lbl_warning', 'Warning'), failureText(failure, fallback));
  }

  /** For a save that was given up, be it by a bug: the order stays, and the user must know. */
  reportUnsaved(failure: unknown): void {
    this.log(failure);
    if (!isEndedSession(failure))
      this.tell('Error While saving Order', messageOf(failure) || text('order.lbl_not_saved'));
  }

  /** Does the work under the loader. When it fails, that is reported and the answer is undefined. */
  async attempt<T>(work: () => Promise<T>, words?: FailureWords): Promise<T | undefined> {
    try {
      return await this.loader.during(work);
    } catch (failure) {
      return this.report(failure, words);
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
