import { inject, Injectable } from '@angular/core';
import { MenuController } from '@ionic/angular/menu-controller';
import { isFailure } from '../../../core/api/refusal.ts';
import { DatabaseService } from '../../../core/database/database.service.ts';
import { NetworkStatusService } from '../../../core/network/network-status.service.ts';
import { LogoutService } from '../../../shell/session/logout.service.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';

type Message = readonly [title: string, text: string];

const NO_ANSWER: Message = ['Error', 'The server did not answer as expected. Please try again.'];
/** A second attempt would be refused, as if the new password were a wrong one. */
export const PERHAPS_CHANGED: Message = [
  'Error',
  'The server did not answer as expected. Your password may have been changed: try to sign in with the new one.',
];

/** What the screens on the way to the first page have in common. */
@Injectable({ providedIn: 'root' })
export class EntryService {
  private readonly databaseService = inject(DatabaseService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly logoutService = inject(LogoutService);
  private readonly menuController = inject(MenuController);

  /** Does a step under the loader. When it fails, the user is told and the answer is undefined. */
  async attempt<T>(step: () => Promise<T>, message = NO_ANSWER): Promise<T | undefined> {
    try {
      return await this.loader.during(step);
    } catch (error) {
      void this.zqAlert.showAlertMessage(...message);
      if (error && !isFailure(error)) throw error;
      this.databaseService.logIt('ERROR', error, 'LOGIN');
      return undefined;
    }
  }

  isOnline(): Promise<boolean> {
    return this.loader.during(() => this.internetService.isReachable());
  }

  disableMenu(): void {
    void this.menuController.enable(false, 'appMenu');
  }

  /** Ends whatever session has begun, or a reload would get past the login page. */
  backToLogin(): Promise<void> {
    return this.logoutService.abandon();
  }
}
