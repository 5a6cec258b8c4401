import { inject, Injectable } from '@angular/core';
import { text } from '../core/texts/text.ts';
import { AlertService } from './alert/alert.service.ts';
import { unlessDismissed } from './modal/dialog.ts';

/** Opens windows that come after an answer. */
@Injectable({ providedIn: 'root' })
export class LateWindow {
  private readonly zqAlert = inject(AlertService);

  /** Safari refuses them all, other browsers those that come seconds after the tap. Then they get another tap. */
  async open(fill: (view: Window) => void): Promise<void> {
    const isOpened = () => {
      const view = window.open('', '_blank');
      if (!view) return false;
      view.opener = null;
      fill(view);
      return true;
    };
    if (isOpened()) return;
    const question = {
      title: text('front_common.lbl_page_ready'),
      message: text('front_common.lbl_page_blocked'),
      primaryButton: text('front_common.lbl_show_page'),
      onTap: isOpened,
    };
    await unlessDismissed(this.zqAlert.askConfirmation(question));
  }
}
