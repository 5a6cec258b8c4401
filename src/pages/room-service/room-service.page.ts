import { ChangeDetectionStrategy, Component, DestroyRef, inject, type OnInit } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { take } from 'rxjs';
import { EventBus } from '../../core/event-bus.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { onQueueChange } from '../../services/online-orders/queue-changes.ts';
import { matchesRoom } from '../../services/rooms/rooms.rules.ts';
import { FooterComponent } from '../../shell/footer/footer.component.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { ClickDebounceDirective } from '../../ui/directives/click-debounce.directive.ts';
import { Failures } from '../../ui/failures.ts';
import { FormPickComponent } from '../../ui/fields/form-pick.component.ts';
import { SearchFieldComponent } from '../../ui/fields/search-field.component.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { ListStateComponent } from '../../ui/lists/list-state.component.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { TablePanel } from '../shared/table-panel/table-panel.ts';
import { RoomActions } from './room-actions.service.ts';
import { NOT_CONFIGURED, type Room, RoomBoard } from './room-board.service.ts';

type Tab = '' | 'pending' | 'running';

const countIn = ({ orders, cldOrders }: Room, tab: Tab) =>
  (tab === 'pending' ? 0 : orders.length) + (tab === 'running' ? 0 : cldOrders.length);

/** The guests of a hotel, each with the orders that run on their room. */
@Component({
  selector: 'page-room-service',
  imports: [
    ClickDebounceDirective,
    FooterComponent,
    FormPickComponent,
    HeaderComponent,
    IconDirective,
    IonContent,
    ListStateComponent,
    SearchFieldComponent,
    TextPipe,
    ToolButtonComponent,
  ],
  providers: [RoomActions, RoomBoard, TablePanel],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './room-service.page.html',
  styleUrl: './room-service.page.css',
})
export class RoomServicePage implements OnInit {
  protected readonly board = inject(RoomBoard);
  protected readonly actions = inject(RoomActions);
  private readonly modalCtrl = inject(ModalService);
  private readonly failures = new Failures('ROOMSERVICE');

  protected readonly tabs = [
    { status: '', caption: 'common.lbl_all' },
    { status: 'pending', caption: 'roomservice.lbl_pending' },
    { status: 'running', caption: 'roomservice.lbl_running' },
  ] as const;
  protected order_status: Tab = '';
  protected searchtext = '';

  constructor() {
    const events = inject(EventBus);
    const life = inject(DestroyRef);
    events.subscribe(
      'app:InternetStatus',
      ({ data }) => void (data === 'online' ? this.board.reload() : this.board.list.load()),
      life,
    );
    events.subscribe('order:stored', () => this.board.reload(), life);
    events.subscribe(
      'app:callFromSyncService',
      ({ action, value }) => {
        if (action === 'completed' && value === 'autoSync') void this.board.reload();
      },
      life,
    );
    onQueueChange(() => this.board.reload());
    events.publish('roomservice:page-loaded');
  }

  protected get shown(): Room[] {
    return this.board.list.rows.filter(
      (room) =>
        (!this.order_status || countIn(room, this.order_status)) && matchesRoom(room, this.searchtext),
    );
  }

  ngOnInit(): void {
    this.board.loaded.pipe(take(1)).subscribe(() => {
      if (this.countOf('pending')) this.order_status = 'pending';
    });
    void this.board.list.load();
  }

  protected countOf(tab: Tab): number {
    return this.board.list.rows.reduce((count, room) => count + countIn(room, tab), 0);
  }

  protected async chooseProperty(): Promise<void> {
    const { properties, property: current, list } = this.board;
    if (!current) return this.failures.tell('Warning', NOT_CONFIGURED);
    if (properties.length === 1) {
      return this.failures.tell("Can't continue", 'Only one room service property is configured!');
    }
    const data = properties
      .filter((property) => property !== current)
      .map((property) => ({ id: property.paymenttypeunkid, value: property.paymentmethod, property }));
    const picked = await unlessDismissed(this.modalCtrl.pickOne({ title: 'Select Property', data }));
    if (!picked) return;
    this.order_status = '';
    await list.load({ property: picked.property });
  }
}
