import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import type { PaymentTypeRecord } from '../../core/records/master-data.ts';
import { InHouseRooms, type PostingMethod } from '../../services/rooms/in-house-rooms.service.ts';
import { type InHouseRoomRow, matchesRoom } from '../../services/rooms/rooms.rules.ts';
import { Failures } from '../../ui/failures.ts';
import { SearchFieldComponent } from '../../ui/fields/search-field.component.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { ListStateComponent } from '../../ui/lists/list-state.component.ts';
import { PagedList } from '../../ui/lists/paged-list.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog } from '../../ui/modal/dialog.ts';

/** Asks which of a hotel's guests is to be charged. */
@Component({
  selector: 'room-list',
  imports: [DialogHeaderComponent, IconDirective, ListStateComponent, SearchFieldComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './room-list.modal.html',
  styleUrl: './room-list.modal.css',
})
export class RoomListModal extends Dialog<{ data: InHouseRoomRow }> implements OnInit {
  /** The way of paying that stands for the hotel. */
  data!: PostingMethod & Pick<PaymentTypeRecord, 'paymentmethod'>;

  private readonly inHouseRooms = inject(InHouseRooms);
  private readonly failures = new Failures('ROOMSERVICE');

  protected searchtext = '';
  protected readonly list = new PagedList<InHouseRoomRow>({
    filter: {},
    pageSize: Infinity,
    read: async () => ({ rows: await this.inHouseRooms.load(this.data) }),
    onFailure: this.failures.log,
  });

  protected get shown(): InHouseRoomRow[] {
    return this.list.rows.filter((room) => matchesRoom(room, this.searchtext));
  }

  ngOnInit(): void {
    void this.list.load();
  }
}
