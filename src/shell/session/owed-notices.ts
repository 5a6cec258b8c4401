import { inject, Injectable } from '@angular/core';
import { StorageService } from '../../core/records/storage.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';

declare module '../../core/records/stored-records.ts' {
  interface KeptRecords {
    /** As HTML. */
    owedNotices: string[];
  }
}

/** What nobody can find out again: it is shown until somebody has read it, also after a reload and in the next session. */
@Injectable({ providedIn: 'root' })
export class OwedNotices {
  private readonly storage = inject(StorageService);
  private readonly zqAlert = inject(AlertService);

  /** `message` is HTML. */
  async tell(message: string): Promise<void> {
    this.storage.add('owedNotices', [...this.without(message), message]);
    if (await unlessDismissed(this.zqAlert.showAlertMessage('Warning', message)))
      this.storage.add('owedNotices', this.without(message));
  }

  tellAgain(): void {
    for (const message of this.all) void this.tell(message);
  }

  private without(message: string): string[] {
    return this.all.filter((other) => other !== message);
  }

  private get all(): string[] {
    return this.storage.read('owedNotices') ?? [];
  }
}
