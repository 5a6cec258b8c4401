import { ChangeDetectionStrategy, Component, DestroyRef, inject, output } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { ApiService } from '../../core/api/api.service.ts';
import { tunnel } from '../../core/api/request-body.ts';
import { RequestError } from '../../core/api/server-reply.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { asSought } from '../../core/phone-number.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { SearchFieldComponent } from '../../ui/fields/search-field.component.ts';
import type { FormValues } from './order-information.rules.ts';

const SHORTEST_SEARCH = 3;
const TAKEN_OVER = [
  'phone',
  'mobile',
  'address',
  'zipcode',
  'city',
  'email',
  'gstin_number',
  'contractunkid',
] as const;

type GuestRow = Partial<Record<'name' | (typeof TAKEN_OVER)[number], string | null>>;

/** Finds a known guest at the back office. The form around it stays usable while the answer is awaited. */
@Component({
  selector: 'guest-search',
  imports: [IonButton, SearchFieldComponent, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './guest-search.component.html',
  styleUrl: './guest-search.component.css',
})
export class GuestSearchComponent {
  readonly chosen = output<Partial<FormValues>>();

  protected guestList: GuestRow[] = [];
  protected searchText = '';
  protected failed = false;
  /** The text whose answer is awaited; the answer to any other is dropped. */
  protected awaited?: string;

  private readonly API = inject(ApiService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly zqAlert = inject(AlertService);

  constructor() {
    inject(DestroyRef).onDestroy(() => (this.awaited = undefined));
  }

  protected async searchGuest(searchtext: string): Promise<void> {
    this.searchText = searchtext;
    if (searchtext === this.awaited || !this.canSearch(searchtext)) return;
    this.awaited = searchtext;
    this.failed = false;
    const rows = await this.request(searchtext);
    if (searchtext !== this.awaited) return;
    this.awaited = undefined;
    if (!rows) this.failed = true;
    else if (rows.length) this.guestList = rows;
    else void this.zqAlert.showAlertMessage('Warning', 'No records found!');
  }

  protected selectGuest(guest: GuestRow): void {
    const details = Object.fromEntries(TAKEN_OVER.map((field) => [field, guest[field] ?? '']));
    this.chosen.emit({ ...details, fname: guest.name ?? '' });
    this.guestList = [];
    this.awaited = undefined;
  }

  private canSearch(searchtext: string): boolean {
    if (!this.internetService.checkOnline()) return false;
    if (!searchtext) {
      void this.zqAlert.showAlertMessage(text('front_common.lbl_warning'), text('report.lbl_txtnotempty'));
    } else if (searchtext.length < SHORTEST_SEARCH) {
      void this.zqAlert.showAlertMessage('Warning', 'Text should be atleast 3 characters');
    } else {
      return true;
    }
    return false;
  }

  /** Undefined when no list came back. */
  private async request(searchtext: string): Promise<GuestRow[] | undefined> {
    try {
      const reply = await this.API.doPost<GuestRow[]>(
        tunnel('frontservice/searchguest', { searchtext: asSought(searchtext) }),
      );
      return Array.isArray(reply.data) ? reply.data : undefined;
    } catch (error) {
      if (error instanceof RequestError) return undefined;
      throw error;
    }
  }
}
