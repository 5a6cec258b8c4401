import { inject, Injectable } from '@angular/core';
import { ApiService } from '../core/api/api.service.ts';
import { submitForm } from '../core/api/downloads.ts';
import { text } from '../core/texts/text.ts';
import { AlertService } from './alert/alert.service.ts';
import { unlessDismissed } from './modal/dialog.ts';

/** Shows what the back office's report viewer draws, each time in a new window. */
@Injectable({ providedIn: 'root' })
export class ViewerWindow {
  private readonly API = inject(ApiService);
  private readonly zqAlert = inject(AlertService);

  /** Browsers block a window that comes seconds after the tap, as after a slow report. Then they get another tap. */
  async show(fields: Record<string, string>): Promise<void> {
    const viewer = this.API.getReportingtoolAPI();
    if (!hasRecentTap()) {
      const late = window.open('', '_blank');
      if (late) {
        late.opener = null;
        return submitForm(viewer, fields, '', late.document);
      }
      const question = {
        title: text('front_common.lbl_page_ready'),
        message: text('front_common.lbl_page_blocked'),
        primaryButton: text('front_common.lbl_show_page'),
      };
      if (!(await unlessDismissed(this.zqAlert.askConfirmation(question)))) return;
    }
    submitForm(viewer, fields, '_blank');
  }
}

/** Older browsers don't say. */
const hasRecentTap = () => (navigator as Partial<Navigator>).userActivation?.isActive ?? true;
