import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import type { MenuConfig, MenuGroup } from '../../core/records/menu-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { within } from '../../platform/printing/within.ts';
import { ItemLookupService } from '../../services/item-lookup/item-lookup.service.ts';
import type { PortalStockEntry } from '../../services/item-lookup/portal-stock.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import {
  askedItem,
  type ItemLookupRow,
  type LookupEntry,
  OWN,
  type PortalMenuEntry,
  type RowFacts,
  searched,
  type Section,
  sectionOf,
} from './item-lookup.rules.ts';

/** The outlet's own web shop, whose stock is that of the own menu. */
const OWN_SHOP = 'quenby';

/** A dish that is out must come off the own menu also when the hub is down. */
const HUB_WAIT_MS = 5000;
const SILENT_NOTICE_MS = 5000;

/** What the item lookup shows: one menu, one of its groups, the search and the ticks. Lives as long as the page. */
@Injectable()
export class MenuBrowser {
  private readonly itemLookupService = inject(ItemLookupService);
  private readonly databaseService = inject(DatabaseService);
  private readonly storage = inject(StorageService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('ITEMLOOKUP');
  private readonly common = new Common();

  /** The outlet's reference at the hub; empty when it is on no marketplace. */
  readonly authcode = this.common.getFromTerminalConfig('morvel_ref_id') ?? '';
  /** The own menu first. The portals' follow once the hub has named them. */
  private readonly menus: PortalMenuEntry[] = [
    { menuunkid: 0, menuname: text('common.lbl_default'), foodportal_name: '', authcode: '', menuType: OWN },
  ];
  selectedMenu = this.menus[0];
  groups: MenuGroup[] = [];
  groupId: Id = '';
  /** Empty for all of the group. */
  subGroupId: Id = '';
  searchText = '';
  /** Those of the group's sub-groups in which the search has left something. */
  sections: Section[] = [];
  /** The table: each shown sub-group, then its rows. */
  lines: (Section | ItemLookupRow)[] = [];
  rows: ItemLookupRow[] = [];
  /** The rows that can be ticked: all but variants. */
  selectable: ItemLookupRow[] = [];
  readonly ticked = new Set<LookupEntry>();

  private unsearched: Section[] = [];
  private StockItem: PortalStockEntry[] = [];
  private latestStockRead?: object;
  /** Whether the hub has named the portals' menus. */
  private portalMenus = Promise.resolve(false);

  get isOwn(): boolean {
    return this.selectedMenu.menuType === OWN;
  }

  get selectedRows(): ItemLookupRow[] {
    return this.selectable.filter(({ entry }) => this.ticked.has(entry));
  }

  loadMenuportalCombo(): void {
    this.portalMenus = this.readPortalMenus();
  }

  /** For a choice among them: whoever is quicker than the hub waits for it, but not for long. After a failure it is asked again. */
  async allMenus(): Promise<PortalMenuEntry[]> {
    this.portalMenus = this.portalMenus.then((areKnown) => areKnown || this.readPortalMenus());
    const areKnown = await this.loader.during(() => within(HUB_WAIT_MS, this.portalMenus));
    if (!areKnown) this.zqAlert.showNotification(text('itemlookup.lbl_portals_silent'), SILENT_NOTICE_MS);
    return this.menus;
  }

  /** Reads a menu, by default the shown one again. One that doesn't come leaves everything as it was. */
  async initItemLookup(menu = this.selectedMenu): Promise<void> {
    const tree = await this.failures.attempt(() => this.readMenu(menu));
    if (!tree) return;
    const groups = Object.values(tree.menugroup ?? {}).filter(
      (group) => Object.keys(group.menusubgroup ?? {}).length,
    );
    if (!groups.length) return this.failures.tell('Warning', text('menu.lbl_errmenuconf'));
    if (menu !== this.selectedMenu) [this.subGroupId, this.groupId, this.StockItem] = ['', '', []];
    this.selectedMenu = menu;
    this.groups = groups;
    this.groupId ||= groups[0].menugroupunkid;
    await this.prepareInitMenu();
  }

  /** Shows the loaded menu afresh: no search, no ticks, the present stock. */
  prepareInitMenu(): Promise<void> {
    this.searchText = '';
    return this.showGroup();
  }

  selectmenuGroup(id: Id): Promise<void> {
    [this.groupId, this.subGroupId] = [id, ''];
    return this.showGroup();
  }

  selectedSubMenuGroup(id: Id): void {
    this.subGroupId = id;
    this.search(this.searchText);
  }

  search(searchText: string): void {
    this.searchText = searchText;
    this.ticked.clear();
    this.narrow();
  }

  /** Builds the rows from the stored lists again; search and ticks stay. */
  loadItems(): void {
    const group = this.groups.find(({ menugroupunkid }) => sameId(menugroupunkid, this.groupId));
    const subgroups = Object.values(group?.menusubgroup ?? {});
    this.unsearched = subgroups.map((subgroup) =>
      sectionOf(subgroup, (entry) => this.factsOf(entry), this.StockItem),
    );
    this.narrow();
  }

  tick(rows: readonly ItemLookupRow[], ticked: boolean): void {
    for (const { entry } of rows) this.ticked[ticked ? 'add' : 'delete'](entry);
  }

  private async readPortalMenus(): Promise<boolean> {
    if (!this.authcode) return true;
    const reply = await this.itemLookupService.getMenuDropDownList(this.authcode).catch(this.failures.log);
    for (const menu of Array.isArray(reply?.resultValue) ? reply.resultValue : []) {
      const {
        pos_menuunkid: menuunkid,
        pos_menuname: menuname,
        foodportal_name,
        pos_outletunkid: authcode,
      } = menu;
      if (foodportal_name.toLowerCase() === OWN_SHOP) continue;
      this.menus.push({ menuunkid, menuname, foodportal_name, authcode, menuType: 'other' });
    }
    return !!reply;
  }

  private async readMenu({ menuType, menuunkid }: PortalMenuEntry): Promise<MenuConfig | undefined> {
    if (menuType === OWN) return this.databaseService.getConfiguration<MenuConfig>('APP_menuconfig');
    return (await this.itemLookupService.FetchAllSelectedMenu(this.common.getOutletID(), menuunkid)).data;
  }

  private async showGroup(): Promise<void> {
    this.ticked.clear();
    this.loadItems();
    const read = (this.latestStockRead = {});
    if (this.isOwn) return;
    const reply = await this.failures.attempt(() => this.FetchStockData());
    if (!reply || read !== this.latestStockRead) return;
    this.StockItem = Array.isArray(reply.resultValue) ? reply.resultValue : [];
    this.loadItems();
  }

  /** Of the whole group, so that the rows which a shorter search brings back have their stock too. */
  private FetchStockData() {
    const { menuunkid, foodportal_name } = this.selectedMenu;
    const items = this.unsearched
      .flatMap(({ products }) => products)
      .filter(({ parent, entry }) => !parent && sameId(entry.menuunkid, menuunkid))
      .map(askedItem);
    return this.itemLookupService.FetchAllStockItem(
      items,
      foodportal_name,
      this.authcode,
      this.groupId,
      this.subGroupId,
    );
  }

  private narrow(): void {
    this.sections = this.unsearched
      .map((section) => searched(section, this.searchText))
      .filter(({ products }) => products.length);
    const shown = this.sections.filter(
      (section) => !this.subGroupId || sameId(section.menusubgroupunkid, this.subGroupId),
    );
    this.lines = shown.flatMap((section) => [section, ...section.products]);
    this.rows = shown.flatMap(({ products }) => products);
    this.selectable = this.rows.filter(({ parent }) => !parent);
  }

  private factsOf(entry: LookupEntry): RowFacts {
    // A copy, because the test writes the stock into it.
    const probe = { ...entry };
    const { freezeStatus, freezeReason } = this.common.checkIsItemFreeze(probe);
    return {
      category_name: this.storage.read('APP_category')?.[entry.categoryunkid ?? ''] ?? '',
      taxgroup_name: this.storage.read('APP_taxgroupdetail')?.[entry.taxgroupunkid ?? '']?.tax_name ?? '',
      isfreeze: freezeStatus,
      freeze_reason: freezeReason,
      menu_stock: probe.menu_stock,
    };
  }
}
