import { inject, Injectable } from '@angular/core';
import { ApiService } from '../core/api/api.service.ts';
import { submitForm } from '../core/api/downloads.ts';
import { LateWindow } from './late-window.ts';

/** Shows what the back office's report viewer draws, each time in a new window. */
@Injectable({ providedIn: 'root' })
export class ViewerWindow {
  private readonly API = inject(ApiService);
  private readonly lateWindow = inject(LateWindow);

  show(fields: Record<string, string>): Promise<void> {
    const viewer = this.API.getReportingtoolAPI();
    return this.lateWindow.open((view) => submitForm(viewer, fields, '', view.document));
  }
}
