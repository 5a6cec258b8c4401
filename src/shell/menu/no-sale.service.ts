import { inject, Injectable } from '@angular/core';
import { StorageService } from '../../core/records/storage.service.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { OrderPrinter } from '../../order/ports.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';

/** Opens the cash drawer without a sale, once the back office has recorded why. */
@Injectable({ providedIn: 'root' })
export class NoSaleService {
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly orderPrinter = inject(OrderPrinter);
  private readonly log = new Failures('APP').log;

  async askReason(): Promise<void> {
    const devices = this.storage.read('APP_terminalMapping') ?? [];
    if (!devices.some(({ devicetype }) => devicetype === 'CASHDRAWER')) {
      return this.warn('navigation.lbl_deviceconfiguremsg');
    }
    const reason = await this.prompt();
    if (reason === undefined) return;
    if (!reason) return this.warn('navigation.lbl_Warningmsg');
    try {
      await this.loader.during(() => this.auth.saveauditlog(reason));
    } catch (error) {
      this.log(error);
      return this.warn('navigation.lbl_reason_not_saved');
    }
    this.orderPrinter.openCashDrawer();
  }

  /** Undefined when it is cancelled. */
  private prompt(): Promise<string | undefined> {
    const title = text('navigation.lbl_title');
    return this.zqAlert.askText({ title, name: 'reason', placeholder: title, button: 'Save' });
  }

  private warn(message: TextKey): void {
    void this.zqAlert.showAlertMessage(text('navigation.lbl_Warning'), text(message));
  }
}
