/*
 * Shows a snapshot of the session that is read at creation and then kept up by events. A login
 * rebuilds the whole snapshot from storage, while a cloud print notice patches only the printing
 * fields in place. The template reads plain fields, so a value that changes in storage without one
 * of the subscribed events stays as it was.
 */
import { ChangeDetectionStrategy, Component, DestroyRef, inject } from '@angular/core';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { printsViaCloud } from '../../core/device/prints-via-cloud.ts';
import { type AppEvents, EventBus } from '../../core/event-bus.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { sameId } from '../../core/records/values.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { OutletChannel } from '../../order/ports.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { settings } from '../../platform/settings.ts';
import { ExternalLinks } from '../../ui/external-links.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { UserHelpComponent } from '../popovers/user-help.component.ts';

/** The line under a working page: date, company, terminal, print server and help. */
@Component({
  selector: 'footer',
  imports: [IconDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'footbar' },
  templateUrl: './footer.component.html',
})
export class FooterComponent {
  private readonly storage = inject(StorageService);
  private readonly modalCtrl = inject(ModalService);
  protected readonly externalLinks = inject(ExternalLinks);
  private readonly common = new Common();

  protected readonly marketplaceLink = settings.marketplaceLink;
  protected readonly showVersion = !AppPlatform.isWeb;
  protected screen = this.readScreen();
  protected appVersion = this.storage.read('app-version');
  /** Undefined until the server's state has been heard. */
  protected isCloudServerActive?: boolean;

  constructor() {
    const events = inject(EventBus);
    const life = inject(DestroyRef);
    events.subscribe('user:loggedin', () => (this.screen = this.readScreen()), life);
    events.subscribe(
      'app:electron-appversion',
      () => (this.appVersion = this.storage.read('app-version')),
      life,
    );
    events.subscribe('cloudprint:update-cloudprint-name', (notice) => this.followCloudPrint(notice), life);
    // Asks for the print users only where the fresh snapshot says that the terminal prints through
    // the cloud. A constructor can't wait, so the call isn't awaited.
    if (this.screen.isPrintviaCloud) void inject(OutletChannel).getCloudPrintUsers('cloudPrintStatus');
  }

  protected openUserHelp(event: Event): void {
    void unlessDismissed(this.modalCtrl.createPopover(UserHelpComponent, event));
  }

  private readScreen() {
    const company = this.common.getCompanysetting();
    // Stays undefined when no outlets are stored or none has the current id; the print server's
    // name then falls back to an empty string.
    const outlet = this.storage
      .read('APP_all_outlet')
      ?.find((row) => sameId(row.outletunkid, this.common.getOutletID()));
    // The working date is formatted here, so it moves on only when a login reads the screen again.
    return {
      date: DateTimeUtil.formatedDate(DateTimeUtil.getWorkingDateTime()),
      company: company.companyname,
      terminalName: this.common.getFromTerminalConfig('terminal_name'),
      showOem: !sameId(company.nonoem, 0),
      peripheralEnable: this.common.isPeripheralMode(),
      printServer: outlet?.cloudserver_terminal_name ?? '',
      isPrintviaCloud: printsViaCloud(this.storage),
    };
  }

  /**
   * The type of the notice tells its meaning. A number is the setting itself, 1 for on; a string
   * is the server's name; an object carries its status. For the last two the setting is read from
   * storage.
   */
  private followCloudPrint(notice: AppEvents['cloudprint:update-cloudprint-name']): void {
    // The number is published before the setting is stored.
    this.screen.isPrintviaCloud = typeof notice === 'number' ? notice === 1 : printsViaCloud(this.storage);
    if (typeof notice === 'string') this.screen.printServer = notice;
    // A status counts only while cloud printing is on; otherwise `isCloudServerActive` keeps its
    // last value, or undefined if none came.
    if (typeof notice === 'object' && this.screen.isPrintviaCloud) {
      this.isCloudServerActive = notice.status === 'active';
    }
  }
}
