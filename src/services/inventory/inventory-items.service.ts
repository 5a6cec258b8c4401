import { inject, Injectable } from '@angular/core';
import { DatabaseService } from '../../core/database/database.service.ts';
import { escapeHtml } from '../../core/html.ts';
import type { InventoryItem, InventoryUnit } from '../../core/records/master-data.ts';
import { sameId, type Id, type Numeric } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { ItemCatalog, passesLimit } from './engine/item-catalog.ts';
import type { DocumentLine, UnitChange } from './engine/records.ts';
import { isLive } from './engine/values.ts';
import { InventoryApiService } from './inventory-api.service.ts';
import { InventoryClient } from './inventory-client.ts';
import { nameList } from './messages.ts';
import { outletId } from './setup.ts';

export interface UnitQuestion {
  itemmasterunkid: Id;
  curr_unitunkid: Id;
  /** Of one current unit. */
  currentPrice: Numeric;
  /** The tap that the dropdown opens at. */
  myEvent: Event;
}

export interface LimitQuestion {
  /** A goods receipt, a transfer being saved, or one being received. */
  kind: 'GRN' | 'ST' | 'ST_RECEIVED';
  limit: 'MAX' | 'MIN';
  /** The live lines. */
  lines: { itemmasterunkid: Id; name: string; quantity: Numeric; unitunkid: Id }[];
  /** Whose stock counts, when it isn't this outlet's. */
  destination?: { id: Id; name: string };
}

export const inactiveName = (name: string): string => `${name} - [${text('unit.lbl_inactive')}]`;

/** The device's items and units, and the questions that are asked about them. Injected as `invItems`. */
@Injectable({ providedIn: 'root' })
export class InventoryItemsService {
  private readonly dbService = inject(DatabaseService);
  private readonly client = inject(InventoryClient);
  private readonly invApi = inject(InventoryApiService);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('INVENTORY');

  /** The cached items, and those of `itemIds` that the cache lacks, as far as the back office gives them. */
  async getInventoryData(itemIds: Id[] = []): Promise<ItemCatalog> {
    const [items, units] = await Promise.all([
      this.dbService.getInventory<InventoryItem[]>('INV_Products'),
      this.dbService.getInventory<InventoryUnit[]>('INV_Units'),
    ]);
    const catalog = new ItemCatalog(items, units);
    await this.getInactiveInventoryData(catalog, itemIds).catch(this.failures.log);
    return catalog;
  }

  /** Gives the lines of a stored document the names that their items have now. */
  async nameLines(lines: { itemmasterunkid: Id; name: string }[]): Promise<void> {
    const catalog = await this.getInventoryData(lines.map((line) => line.itemmasterunkid));
    for (const line of lines) line.name = catalog.item(line.itemmasterunkid)?.name ?? line.name;
  }

  async getInactiveInventoryData(catalog: ItemCatalog, itemIds: Id[]): Promise<void> {
    const missing = itemIds.filter((id) => !catalog.item(id));
    if (!missing.length) return;
    const request = { itemmasterunkid: missing.join(), outletunkid: outletId() };
    const found = await this.client.ask<{ items?: InventoryItem[] }>(
      'inv_item/getSelectedInventoryData',
      request,
    );
    catalog.add(found.items ?? []);
  }

  /** Lets the user choose another unit of the item; nothing when the unit stays. */
  async unitSelection(catalog: ItemCatalog, question: UnitQuestion): Promise<UnitChange | undefined> {
    const { itemmasterunkid: itemId, curr_unitunkid: currentId } = question;
    const current = catalog.unit(itemId, currentId);
    const items = catalog
      .unitsOf(itemId)
      .filter((unit) => unit.isActive || current?.isActive === false)
      .map((unit) => {
        const isMarked = !unit.isActive && sameId(unit.unitunkid, currentId);
        return { id: unit.unitunkid, value: isMarked ? inactiveName(unit.unit_name) : unit.unit_name, unit };
      });
    // A line may have lost its unit: then the item's only one is a choice, too.
    if (items.every(({ id }) => sameId(id, currentId))) {
      this.failures.tell('No Records', 'It seems like you have not configured multiple units!');
      return undefined;
    }
    const chosen = await unlessDismissed(
      this.modalCtrl.openDropdown(
        { items, selected: { id: currentId }, showSearchBar: true },
        question.myEvent,
      ),
    );
    if (!chosen || sameId(chosen.id, currentId)) return undefined;
    const { c_factor, base_unitunkid, unitunkid, unit_name } = chosen.unit;
    const from = current ? currentId : base_unitunkid;
    const price = catalog.convertPrice(itemId, question.currentPrice, from, unitunkid);
    return { price: price ?? 0, c_factor, base_unitunkid, unitunkid, unit_name };
  }

  /** Moves lines off deactivated units, in place, and asks whether to go on with that. Pass copies. */
  async checkInactiveUnit<Line extends DocumentLine>(
    lines: Line[],
    itemOf: (line: Line) => Id,
  ): Promise<boolean> {
    const catalog = await this.getInventoryData();
    const moved = lines.filter(isLive).flatMap((line) => {
      const before = `${line.name} (${line.unit_name ?? ''})`;
      return catalog.leaveInactiveUnit(itemOf(line), line) ? [before] : [];
    });
    if (!moved.length) return true;
    const [before, after] = [
      text('inventoryitem.lbl_inactiveUnit1'),
      text('inventoryitem.lbl_inactiveUnit2'),
    ];
    return this.zqAlert.confirm(`${before}<br>${nameList(moved)}<br>${after}`);
  }

  /** False, after naming them, when a document has items or charges that are no longer in use. */
  checkInactiveLines(document: string, items: DocumentLine[], charges: DocumentLine[] = []): boolean {
    const block = (heading: string, lines: DocumentLine[]) => {
      const names = lines
        .filter((line) => isLive(line) && sameId(line.isactive, '0'))
        .map((line) => line.name);
      return names.length ? `<br><b>${heading}</b>${nameList(names)}` : '';
    };
    const lists =
      block(text('front_common.lbl_inactive_items'), items) +
      block(text('front_common.lbl_inactive_extracharge'), charges);
    const opening = `${text('front_common.lbl_cannot_process')} ${document} ${text('front_common.lbl_contains')}`;
    if (lists) void this.zqAlert.showAlertMessage('Alert', opening + lists);
    return !lists;
  }

  /** Whether to go on: a line that passes a stock limit only asks, and stock that can't be read stops nothing. */
  async CheckMaxMinQtyOutlet(catalog: ItemCatalog, question: LimitQuestion): Promise<boolean> {
    const { kind, limit, lines, destination } = question;
    const ids = lines.map((line) => line.itemmasterunkid);
    const read = () => this.invApi.getStockNow(ids, destination?.id);
    const levels = (await this.loader.during(read).catch(this.failures.log)) ?? [];
    const offending = lines.filter(({ itemmasterunkid: id, quantity, unitunkid }) => {
      const level = levels.find((row) => sameId(row.itemmasterunkid, id));
      return level && passesLimit(level, catalog.toBase(id, quantity, unitunkid), limit);
    });
    if (!offending.length) return true;
    const heading = destination
      ? `${text('front_common.lbl_item_max_qty_autoreceive')} <b>${escapeHtml(destination.name)}</b>`
      : text(limit === 'MIN' ? 'front_common.lbl_item_min_qty' : 'front_common.lbl_item_max_qty');
    const goOn = text(
      kind === 'ST_RECEIVED' ? 'front_common.lbl_confirm_received' : 'front_common.lbl_confirm_save',
    );
    const message = heading + nameList(offending.map((line) => line.name)) + goOn;
    return this.zqAlert.confirm(message, text('front_common.lbl_alert'));
  }
}
