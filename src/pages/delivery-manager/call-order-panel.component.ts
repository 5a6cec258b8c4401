import { afterNextRender, ChangeDetectionStrategy, Component, inject, Input, viewChild } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { EventBus } from '../../core/event-bus.ts';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { OrderListService } from '../../services/order-list/order-list.service.ts';
import { Failures } from '../../ui/failures.ts';
import { SearchFieldComponent } from '../../ui/fields/search-field.component.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { ListStateComponent } from '../../ui/lists/list-state.component.ts';
import { PagedList, type PageRequest } from '../../ui/lists/paged-list.ts';
import { OrderInformationComponent } from '../order-information/order-information.component.ts';
import { type CallOrderGuest, formValuesOf, type GuestPastOrder, insightsOf } from './call-order.rules.ts';

export type FindGuests = (searchText: string, page: PageRequest) => Promise<CallOrderGuest[]>;

/** A delivery taken by telephone: the search for the caller, the order's form, and what is known of the guest. */
@Component({
  selector: 'call-order-panel',
  imports: [
    CurrencyDecimalPipe,
    IconDirective,
    IonButton,
    ListStateComponent,
    OrderInformationComponent,
    SearchFieldComponent,
    TextPipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'page' },
  templateUrl: './call-order-panel.component.html',
  styleUrl: './call-order-panel.component.css',
})
export class CallOrderPanelComponent {
  @Input({ required: true }) findGuests!: FindGuests;

  private readonly eventListener = inject(EventBus);
  private readonly osService = inject(OrderListService);
  private readonly failures = new Failures('DELIVERYMANAGER');
  private readonly searchField = viewChild.required(SearchFieldComponent);

  protected readonly guestList = new PagedList<CallOrderGuest, { searchText: string }>({
    filter: { searchText: '' },
    read: async ({ searchText }, page) => ({
      rows: searchText ? await this.findGuests(searchText, page) : [],
    }),
    onFailure: this.failures.log,
  });
  protected readonly pastOrders = new PagedList<GuestPastOrder, { guest?: string }>({
    filter: {},
    pageSize: Infinity,
    read: async ({ guest }) => ({
      rows: (guest && (await this.osService.getDeliveryGuestPastOrders<GuestPastOrder>(guest)).data) || [],
    }),
    onFailure: this.failures.log,
  });
  protected searchText = '';
  protected showGuestInfo = false;
  protected selectedGuest = insightsOf({});

  constructor() {
    afterNextRender(() => this.searchField().input.nativeElement.focus());
  }

  /** A search that is still due when a guest has been chosen finds the field empty. */
  protected searchBarHandler(): void {
    void this.guestList.load({ searchText: this.searchText });
  }

  protected addNewGuest(): void {
    this.selectGuest({ mobile: this.searchText });
  }

  protected selectGuest(guest: Partial<CallOrderGuest>): void {
    this.eventListener.publish('delivery:guest-selected', formValuesOf(guest));
    this.selectedGuest = insightsOf(guest);
    this.showGuestInfo = true;
    this.searchText = '';
    this.searchBarHandler();
    void this.pastOrders.load({ guest: guest.guestunkid ?? guest.contractunkid });
  }
}
