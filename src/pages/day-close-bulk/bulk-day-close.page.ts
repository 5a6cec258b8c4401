/*
 * Closes the day for a group of outlets in one go. On arrival it notifies the outlets, then asks
 * who is still signed in, and closes at once if nobody is. Otherwise the users are kept for the
 * template, and the close waits for another call of finishHandler. Where the company restricts the
 * close, that call stops while users remain or can't be determined; then unsent work has its say,
 * and only then is the close requested.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { Common } from '../../core/common.ts';
import { type Id, sameId } from '../../core/records/values.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import type { DayCloseOutletRow, OutletSignedInUsers } from '../../services/day-close/day-close-records.ts';
import { DayCloseService } from '../../services/day-close/day-close.service.ts';
import { SocketService } from '../../services/sockets/socket.service.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { UnsentWork } from '../../shell/session/unsent-work.service.ts';
import { TakesMoneyDirective } from '../../ui/directives/takes-money.directive.ts';
import { Failures } from '../../ui/failures.ts';
import { NotLoadedComponent } from '../../ui/lists/not-loaded.component.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { SignedInUsersComponent } from '../shared/day-close/signed-in-users.component.ts';
import { StillSignedInComponent } from '../shared/day-close/still-signed-in.component.ts';

/** Closes several outlets at which others are still signed in: asks them to leave, and shows who hasn't. */
@Component({
  selector: 'bulkdayclose',
  imports: [
    HeaderComponent,
    IonButton,
    IonContent,
    NotLoadedComponent,
    SignedInUsersComponent,
    StillSignedInComponent,
    TakesMoneyDirective,
    TextPipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './bulk-day-close.page.html',
  styleUrl: '../shared/day-close/day-close.css',
})
export class BulkDayClosePage implements OnInit {
  /**
   * Has to be filled before ngOnInit, which takes from it the outlets to notify and to ask about.
   */
  outletData: DayCloseOutletRow[] = [];

  protected readonly socketService = inject(SocketService);
  protected readonly nav = inject(NavigatorService);
  private readonly daycloseservice = inject(DayCloseService);
  private readonly unsentWork = inject(UnsentWork);
  private readonly failures = new Failures('BULKDAYCLOSE');

  /** Nobody else may still be signed in. */
  protected readonly restricted = new Common().getCompanysetting().restrictDayClose === 'YES';
  /**
   * Missing before the first answer and after a failed query; an empty list means that nobody is
   * left. The two must not be mixed up, as only the second lets the close go ahead by itself.
   */
  protected outlets?: (OutletSignedInUsers & { name?: string; show: boolean })[];
  /** The last query had no answer, so that nobody knows who is signed in. */
  protected failed = false;

  private get ids(): Id[] {
    return this.outletData.map(({ outletunkid }) => outletunkid);
  }

  ngOnInit(): void {
    // The notices go out before the query.
    for (const id of this.ids) this.socketService.notifyForDayclose(id);
    // Whoever comes here has asked for the close already.
    void this.loadLoginUsers().then((areGone) => (areGone ? this.finishHandler() : undefined));
  }

  /** Gives whether everybody else has gone. */
  protected async loadLoginUsers(): Promise<boolean> {
    const found = await this.failures.attempt(() => this.daycloseservice.getLoggedinUsers(this.ids));
    const nameOf = (id: Id) =>
      this.outletData.find(({ outletunkid }) => sameId(outletunkid, id))?.outlet_name;
    // An empty list is an answer too, so only a missing one counts as failed.
    this.failed = !found;
    this.outlets = found?.map((outlet) => ({
      ...outlet,
      name: nameOf(outlet.outletunkid),
      show: true,
    }));
    // False after a failure as well, since a missing list has no length. A failed query therefore
    // never starts the close from ngOnInit.
    return found?.length === 0;
  }

  protected async finishHandler(): Promise<void> {
    // After a failed query a restricted company needs a fresh answer first. If that fails again,
    // or finds somebody, the close ends here and the page shows what was found.
    if (this.restricted && this.failed && !(await this.loadLoginUsers())) return;
    // Reached with the list of an earlier query, which isn't read again here. Without the
    // restriction both checks are passed over, and the day may be closed over users who are still
    // signed in.
    if (this.restricted && this.outlets?.length)
      return this.failures.tell(text('order.lbl_cannotcontinue'), text('front_common.lbl_users_loggedin'));
    // Serves two cases: it is handed to mayCloseDay, and it is called below when the close is
    // refused. It leaves this page for the list of day closes.
    const readAgain = () => this.nav.setRoot('DayClosePage');
    if (!(await this.unsentWork.mayCloseDay(this.ids, readAgain))) return;
    if ((await this.daycloseservice.bulkDayClose(this.outletData)) === 'refused') await readAgain();
  }
}
