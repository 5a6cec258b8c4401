import { Dialog } from './dialog.ts';

/** Takes a dialog's result while the dialog is still up. After false it stays, with all that was typed. */
export type Store<Result> = (result: Result) => Promise<boolean>;

/** A dialog that stays up until its result is stored, so that a refusal loses nothing of what was typed. */
export abstract class StoringDialog<Result> extends Dialog<Result> {
  /** Without it, the dialog closes with its result at once. */
  store?: Store<Result>;

  private finishing = false;

  /** `make` gives nothing to stay. A second tap counts neither meanwhile, nor while the dialog fades. */
  protected async finish(make: () => Promise<Result | undefined> | Result): Promise<void> {
    if (this.finishing) return;
    this.finishing = true;
    let done = false;
    try {
      const result = await make();
      done = !!result && (!this.store || (await this.store(result)));
      if (done) this.close(result);
    } finally {
      this.finishing = done;
    }
  }
}
