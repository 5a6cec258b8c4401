/*
 * Lets the user pick a floor and a table, and for a transfer of items also an order there, through
 * one picker with nested lists. `choose` builds the tree from the stored floors, and its two
 * callers decide through `offer` what each table shows. The steps picked come back as a path,
 * which becomes either a table, a running order read in full or a blank order for the table.
 */
import { inject, Injectable } from '@angular/core';
import type { ChoiceRow } from '../../core/choice-row.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { text, type TextKey } from '../../core/texts/text.ts';
import { sameId } from '../../order/engine/amounts.ts';
import { blankOrder, type OrderHeader, type OrderRecord } from '../../order/engine/order-record.ts';
import { orderParams, orderTotals } from '../../order/order-arithmetic.ts';
import { Failures } from '../../ui/failures.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { NavigateSelectableComponent } from '../../ui/pickers/navigate-selectable.component.ts';
import type { PathStep } from '../../ui/pickers/picker-params.ts';
import { DineInService } from '../dine-in/dine-in.service.ts';
import { OrderListService } from '../order-list/order-list.service.ts';
import { RegroupSave } from './regroup-save.ts';

/**
 * These names match the fields of an order header, because callers spread a `Table` over
 * `guestdata`.
 */
export interface Table {
  tableunkid: string;
  table_name: string;
}

const NEW_ORDER = { id: 'new', value: 'New Order' };
/**
 * One page of this size is requested, so it bounds the running orders that can be offered.
 */
const MOST_LISTED = 200;
const TO_TABLE: TextKey[] = ['dinein.lbl_select_floor', 'dinein.lbl_select_table'];

/**
 * A step's id is turned into text, the form in which the header holds it.
 */
const tableOf = ({ id, value }: PathStep): Table => ({ tableunkid: String(id), table_name: value });

/** Asks where a transfer goes. Rejects without a value when nothing is chosen or the user has been told why not. */
@Injectable({ providedIn: 'root' })
export class TransferTarget {
  private readonly storage = inject(StorageService);
  private readonly modalCtrl = inject(ModalService);
  private readonly dineInService = inject(DineInService);
  private readonly orderListService = inject(OrderListService);
  private readonly regroupSave = inject(RegroupSave);
  private readonly failures = new Failures('TRANSFER');

  async chooseTable(ownTable: string | null): Promise<Table> {
    // When the running orders cannot be had, the picker opens all the same, without the numbers of
    // guests.
    const orders = await this.failures.attempt(() => this.dineInService.getRunningOrders());
    const [, table] = await this.choose(TO_TABLE, (row) => {
      const cards = orders?.[row.id]?.guestdata ?? [];
      // A missing or unreadable `pax` counts as 0: cards with 2, nothing and 3 guests give 5.
      const guests = cards.reduce((sum, { pax }) => sum + (Number(pax) || 0), 0);
      const desc = cards.length ? `${text('dinein.lbl14')}: ${guests}` : '';
      // An empty list takes the order's own table out of the choice, since `choose` flattens what
      // it gets.
      return sameId(row.id, ownTable) ? [] : [{ ...row, desc }];
    });
    return tableOf(table);
  }

  /** A running order of any table, as the back office has it now, or a new one there, which came the same way. */
  async chooseOrder(source: OrderRecord): Promise<OrderRecord> {
    const filter = { order_type: OrderTypeCode.DineIn, page_size: MOST_LISTED };
    const running = await this.failures.attempt(() =>
      this.orderListService.getList({ ...this.orderListService.runningFilter(), ...filter }),
    );
    // Without the list it is unknown which orders stand at a table, so no picker is opened here,
    // unlike in `chooseTable`.
    if (!running) throw undefined;
    // Leaves out the source, which cannot be its own target, and rows without a folio id, by which
    // the choice is looked up later.
    const others = running.list.filter(
      (row) => row.foliounkid && !sameId(row.foliounkid, source.guestdata.foliounkid),
    );
    const [, table, order] = await this.choose([...TO_TABLE, 'dinein.lbl_select_order'], (table) => {
      const rows = others
        .filter(({ tableunkid }) => sameId(tableunkid, table.id))
        .map((row) => ({ id: row.foliounkid, value: row.display_order_no, desc: row.guest_name }));
      // The entry for a new order comes first, so a table without running orders still has
      // something to pick.
      return [{ ...table, list: [NEW_ORDER, ...rows] }];
    });
    // The id 'new' matches none of the rows, and that is how a new order is recognised below.
    const chosen = others.find(({ foliounkid }) => foliounkid === order.id);
    if (!chosen) {
      // Later spreads win: the table and its waiter replace the defaults. When `waiterAt` finds no
      // table it gives undefined, and spreading that adds nothing.
      const target = blankOrder({
        ...orderParams.initOrderParams(OrderTypeCode.DineIn),
        ...tableOf(table),
        ...this.waiterAt(table),
        businesssourceunkid: source.guestdata.businesssourceunkid,
      });
      orderTotals.applyAutoExtracharge(target);
      return target;
    }
    // A list row is no full order, so the record is read by its folio id, with the row's
    // `order_timestamp` as `guestunkid`. One header was asked for, hence the first result.
    return (
      await this.regroupSave.read([{ foliounkid: chosen.foliounkid, guestunkid: chosen.order_timestamp }])
    )[0];
  }

  private waiterAt({ id }: PathStep): Pick<OrderHeader, 'waiterunkid'> | undefined {
    const tables = Object.values(this.storage.read('APP_floor') ?? {}).flatMap(({ tablelist }) => tablelist);
    const table = tables.find(({ tableunkid }) => sameId(tableunkid, id));
    return table && { waiterunkid: this.dineInService.headerFor(table).waiterunkid! };
  }

  /**
   * `levels` needs one caption for each depth of the tree that `offer` completes: two when it
   * gives bare tables, three when each table carries a `list`.
   */
  private choose(levels: TextKey[], offer: (table: ChoiceRow) => ChoiceRow[]): Promise<PathStep[]> {
    const floors = Object.values(this.storage.read('APP_floor') ?? {}).filter(
      (floor) => floor.tablelist?.length,
    );
    if (!floors.length) throw undefined;
    const data = floors.map(({ floorunkid, floor_name, tablelist }) => ({
      id: floorunkid,
      value: floor_name,
      list: tablelist.flatMap(({ tableunkid, table_name }) => offer({ id: tableunkid, value: table_name })),
    }));
    const action = levels.map((level) => text(level));
    return this.modalCtrl.openSelectableModal(NavigateSelectableComponent, {
      title: action.at(-1),
      data,
      action,
      startAt: this.storage.read('Floor_details')?.floorUnkID,
    });
  }
}
