import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { memberOf } from '../../core/api/http.ts';
import { inSession, isAccepted, messageOf, Refusal } from '../../core/api/refusal.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { isOn, sameId } from '../../core/records/values.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { GUEST_PAGE_SIZE, GuestDatabaseService } from '../../services/guests/guest-database.service.ts';
import {
  type Country,
  type GuestListRow,
  type GuestRecord,
  guestRecord,
} from '../../services/guests/guest-record.ts';
import { FooterComponent } from '../../shell/footer/footer.component.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { Failures } from '../../ui/failures.ts';
import { SearchFieldComponent } from '../../ui/fields/search-field.component.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { ListStateComponent } from '../../ui/lists/list-state.component.ts';
import { type Page, PagedList, type PageRequest } from '../../ui/lists/paged-list.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { GuestFormModal } from '../guest-form/guest-form.modal.ts';

interface GuestFilter {
  searchText: string;
  status: { id: string; value: string };
}

const ALL = '1';
const AS_ERROR = { title: 'Error' };

/** A failed page empties it, so another try starts from the top. */
class GuestList extends PagedList<GuestListRow, GuestFilter> {
  override retry(): Promise<boolean> {
    return this.load();
  }
}

/** These paths have no sign of success: whatever isn't an error counts as done. */
function unlessRefused<R>(reply: R): R {
  const isError = /^error$/i.test(String(memberOf(inSession(reply), 'status'))) || !!memberOf(reply, 'error');
  if (isError) throw new Refusal(messageOf(reply), reply);
  return reply;
}

type NewGuest = ReturnType<GuestDatabaseService['newGuest']>;

/** The company's guests: search, add, edit, switch off and on. */
@Component({
  selector: 'page-guest-database',
  imports: [
    FooterComponent,
    HeaderComponent,
    IconDirective,
    IonContent,
    ListStateComponent,
    SearchFieldComponent,
    TextPipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './guest-database.page.html',
  styleUrl: './guest-database.page.css',
})
export class GuestDatabasePage implements OnInit {
  private readonly loader = inject(LoaderService);
  private readonly guestDatabaseService = inject(GuestDatabaseService);
  private readonly modalCtrl = inject(ModalService);
  private readonly storage = inject(StorageService);
  private readonly failures = new Failures('GuestDatabase');

  private readonly statuses = [
    { id: '0', value: text('common.lbl_active') },
    { id: ALL, value: text('common.lbl_all') },
  ];
  /** Filled in place: a form may be open before they have come. */
  private readonly countryList: Country[] = [];
  protected readonly isOn = isOn;
  protected readonly columns = [
    { field: 'city', caption: text('accountlookup.lbl_city') },
    { field: 'mobile', caption: text('guestdatabase.lbl_mobile') },
    { field: 'phone', caption: text('dinein.lbl26') },
    { field: 'email', caption: text('accountlookup.lbl_email') },
  ] as const;
  protected readonly list: GuestList = new GuestList({
    filter: { searchText: '', status: this.statuses[0] },
    pageSize: GUEST_PAGE_SIZE,
    read: (filter, page) => this.readPage(filter, page),
    keyOf: (row) => row.guestunkid,
    onFailure: (failure) => {
      Object.assign(this.list, { rows: [], total: undefined });
      this.failures.log(failure);
    },
  });

  ngOnInit(): void {
    void this.list.load();
    this.getCountryList().catch(this.failures.log);
  }

  protected async filterByStatus(tap: Event): Promise<void> {
    const choice = { items: this.statuses, selected: this.list.filter.status, showSearchBar: false };
    const status = await unlessDismissed(this.modalCtrl.openDropdown(choice, tap));
    if (status) await this.list.load({ status });
  }

  protected addGuest(): Promise<void> {
    return this.edit(this.guestDatabaseService.getNewData());
  }

  protected async callEdit({ guestunkid }: GuestListRow): Promise<void> {
    const guest = await this.failures.attempt(async () => {
      const reply = await this.guestDatabaseService.getGuestDetail(guestunkid);
      if (!sameId(reply?.guestunkid, guestunkid)) throw new Refusal(messageOf(reply), reply);
      return guestRecord(reply);
    }, AS_ERROR);
    if (guest) await this.edit(guest);
  }

  /** The row stays until the next search, whatever the filter: the next guest must not slide under the finger. */
  protected async changeStatus(row: GuestListRow): Promise<void> {
    const status = isOn(row.isactive) ? '0' : '1';
    await this.failures.attempt(async () => {
      unlessRefused(await this.guestDatabaseService.changeStatus(row, row.guestunkid, status));
      row.isactive = status;
    }, AS_ERROR);
  }

  /** A guest who couldn't be saved comes back into the form, as typed. */
  private async edit(
    guestFormData: GuestRecord,
    adding = this.guestDatabaseService.newGuest(),
  ): Promise<void> {
    const params = { guestFormData, countryData: this.countryList };
    const result = await unlessDismissed(this.modalCtrl.openDefaultModal(GuestFormModal, params));
    if (result?.action !== 'SAVE') return;
    try {
      await this.loader.during(() => this.send(result.data, adding));
    } catch (failure) {
      this.failures.report(failure, AS_ERROR);
      // A session that has ended has taken this page with it.
      return this.storage.read('islogin') ? this.edit(result.data, adding) : undefined;
    }
    await this.list.load();
  }

  private async send(guest: GuestRecord, adding: NewGuest): Promise<unknown> {
    if (!isOn(guest.isNew)) {
      return unlessRefused(
        await this.guestDatabaseService.updateGuest({ ...guest, auditdata: JSON.stringify(guest) }),
      );
    }
    const reply = await adding.send(guest);
    if (reply?.result !== 'Duplicate') return unlessRefused(reply);
    void this.list.load();
    throw this.failures.refusal('Warning', text('common.lbl4'));
  }

  private async getCountryList(): Promise<void> {
    const reply = await this.guestDatabaseService.getCountryList();
    if (isAccepted(reply, 'Success')) this.countryList.push(...reply.data);
  }

  private async readPage(
    { searchText, status }: GuestFilter,
    { offset }: PageRequest,
  ): Promise<Page<GuestListRow>> {
    const reply = await this.guestDatabaseService.getList(status.id === ALL, offset + 1, searchText);
    if (!Array.isArray(reply?.data)) throw new Refusal(messageOf(reply), reply);
    return { rows: reply.data, total: Number(reply.cnt ?? 0) };
  }
}
