import {
  afterNextRender,
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  inject,
  Injector,
  type OnInit,
  ViewEncapsulation,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { escapeHtml } from '../../core/html.ts';
import { CurrencyDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, isOn } from '../../core/records/values.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { isLive, isSoldByWeight } from '../../order/engine/line-facts.ts';
import type { ModifierLine, OrderHeader } from '../../order/engine/order-record.ts';
import type { ModifierDialogParams, ModifierDialogResult } from '../../order/items/item-dialogs.ts';
import type { ModifierChoice } from '../../order/items/item-records.ts';
import { ItemService } from '../../order/items/item.service.ts';
import { MenuSide } from '../../order/items/menu-side.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { KeepFocusDirective } from '../../ui/directives/keep-focus.directive.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';
import { TapGuard } from '../../ui/modal/tap-guard.ts';
import { HorizontalTabsComponent, type TabRecord } from '../../ui/tabs/horizontal-tabs.component.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { ItemTilesComponent } from '../shared/tiles/item-tiles.component.ts';
import { ModifierChangesService } from './modifier-changes.service.ts';
import {
  capacityOf,
  firstShortGroup,
  getModifierCount,
  jumpTarget,
  type ModifierGroup,
  offeredGroups,
  toGroup,
} from './modifier.rules.ts';

const LOG_TAG = 'MODIFIERMODAL';

interface GroupTab extends TabRecord {
  group: ModifierGroup;
}

/** Chooses the modifiers of one line. It works on `parentItem` itself: to edit an order's line, pass a copy. */
@Component({
  selector: 'modifier-modal',
  imports: [
    CurrencyDecimalPipe,
    DialogHeaderComponent,
    HorizontalTabsComponent,
    IonButton,
    IconDirective,
    ItemTilesComponent,
    KeepFocusDirective,
    TextPipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  encapsulation: ViewEncapsulation.None,
  host: { class: 'dialog modifier-dialog' },
  templateUrl: './modifier-modal.component.html',
  styleUrl: './modifier-modal.component.css',
})
export class ModifierModalComponent
  extends Dialog<ModifierDialogResult>
  implements ModifierDialogParams, OnInit
{
  parentItem!: ModifierDialogParams['parentItem'];
  guestdata!: OrderHeader;
  add = false;

  protected tabs: GroupTab[] = [];
  protected shown?: ModifierGroup;
  protected choices: TabRecord[] = [];
  protected items: ModifierChoice[] = [];
  /** The line's modifiers by group, also those of groups that aren't offered. */
  protected chosen: { id: Id; name: string; lines: ModifierLine[] }[] = [];
  /** The first group that is still below its minimum. */
  protected short?: ModifierGroup;
  protected readonly isLive = isLive;
  protected readonly menuSide = inject(MenuSide);

  private readonly storage = inject(StorageService);
  private readonly databaseService = inject(DatabaseService);
  private readonly zqAlert = inject(AlertService);
  private readonly itemService = inject(ItemService);
  private readonly changes = inject(ModifierChangesService);
  private readonly tapGuard = inject(TapGuard);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  private readonly common = new Common();
  private offered: ModifierGroup[] = [];
  private atOpening: ModifierLine[] = [];
  /** By group, the word ("Extra") that its next modifier gets. */
  private readonly selectedChoice = new Map<Id, string>();

  ngOnInit(): void {
    const { productunkid, modifier } = this.parentItem;
    this.atOpening = structuredClone(modifier);
    const rules = this.storage.read('APP_productsmodifier')?.[productunkid] ?? {};
    const groups = Object.entries(rules).map(([id, rule]) =>
      toGroup(id, this.nameOfGroup(id), rule, !this.common.checkTiming(rule)),
    );
    this.offered = offeredGroups(groups, this.add);
    this.tabs = this.offered.map((group) => ({ id: group.id, value: group.name, group }));
    const first = this.offered.at(0);
    if (!first) return this.refresh();
    this.onModifierGroupChange(first);
    if (this.add) void this.change(() => this.setMenuItem(groups));
  }

  protected get limits(): string {
    const { min = 0, max = Infinity } = this.shown ?? {};
    if (min >= max) return `${text('item.lbl_choose')} ${min}`;
    if (max === Infinity)
      return min ? `${text('item.lbl_choose_least')} ${min}` : text('item.lbl_choose_any');
    if (!min) return `${text('item.lbl_choose_most')} ${max}`;
    return `${text('item.lbl_choose')} ${min} ${text('front_common.lbl_to')} ${max}`;
  }

  /**
   * As the order shows it. The extras of a dish by weight are charged by its weight, too, so their own price doesn't say
   * what one comes to. Nothing for those of other dishes.
   */
  protected weighedPriceOf({ price, quantity, totalmodprice }: ModifierLine): number {
    if (!isSoldByWeight(this.parentItem)) return 0;
    return this.common.shownetamount() ? price * quantity * this.parentItem.quantity : totalmodprice;
  }

  protected onModifierGroupChange(group: ModifierGroup): void {
    this.shown = group;
    for (const tab of this.tabs) tab.clicked = Number(tab.group === group);
    const words = this.storage.read('APP_modifiers')?.[group.id]?.choices ?? [];
    this.choices = words.map(({ short_name, choice_name }) => ({ id: short_name, value: choice_name }));
    if (words.length > 0) this.selectChoice(group, this.selectedChoice.get(group.id));
    this.refresh();
  }

  protected onChoiceSelected(group: ModifierGroup, { id }: TabRecord): void {
    this.selectChoice(group, id === this.selectedChoice.get(group.id) ? undefined : id);
  }

  protected async onModifierItemClicked(group: ModifierGroup, item: ModifierChoice): Promise<void> {
    if (this.changes.changeWord(this.parentItem, item, this.wordOf(group))) this.refresh();
    else if (this.countOf(group) >= capacityOf(group)) return this.tellGroupIsFull();
    else await this.change(() => this.addModifier(group, item));
    afterNextRender(() => this.reveal(item), { injector: this.injector });
  }

  protected deleteModifierItem(line: ModifierLine): Promise<void> {
    // The next line moves up under the finger.
    this.tapGuard.coverLastTap();
    return this.change(() => this.changes.deleteModifierItem(this.parentItem, line));
  }

  protected async closeModal(): Promise<void> {
    const isChanged = JSON.stringify(this.parentItem.modifier) !== JSON.stringify(this.atOpening);
    if (isChanged && !(await this.confirmClose())) return;
    this.close({ action: 'close', data: this.atOpening });
  }

  protected saveModal(): void {
    const { short } = this;
    if (!short) return this.close({ action: 'save', data: this.parentItem.modifier });
    this.onModifierGroupChange(short);
    const message = `Please add at least ${short.min} modifier items from ${escapeHtml(short.name)}`;
    void this.zqAlert.showAlertMessage('Warning', message);
  }

  /** A new line gets the set-menu parts of all its groups but those that rest, also of those it isn't asked for. */
  private async setMenuItem(groups: readonly ModifierGroup[]): Promise<void> {
    for (const group of groups) {
      if (group.rests) continue;
      for (const item of this.itemService.getModifierItem(group.id, this.parentItem)) {
        if (isOn(item.setmenuitem)) await this.addModifier(group, item);
      }
    }
  }

  private async addModifier(group: ModifierGroup, item: ModifierChoice): Promise<void> {
    if (!(await this.changes.addModifier(this.parentItem, group, item, this.wordOf(group)))) return;
    if (this.countOf(group) > capacityOf(group)) this.tellGroupIsFull();
    else if (group === this.shown) this.jumpToNext(group);
  }

  private jumpToNext(group: ModifierGroup): void {
    const next = jumpTarget(this.offered, group, this.parentItem.modifier);
    if (!next) return;
    this.tapGuard.coverLastTap();
    this.onModifierGroupChange(next);
  }

  private selectChoice(group: ModifierGroup, id?: TabRecord['id']): void {
    for (const chip of this.choices) chip.clicked = Number(chip.id === id);
    this.selectedChoice.set(group.id, String(this.choices.find((chip) => chip.clicked)?.id ?? ''));
  }

  private async change(work: () => Promise<void>): Promise<void> {
    try {
      await work();
    } catch (error) {
      this.databaseService.logIt('ERROR', error, LOG_TAG);
      throw error;
    } finally {
      this.refresh();
    }
  }

  private refresh(): void {
    const { modifier } = this.parentItem;
    this.items = this.shown ? this.itemService.getModifierItem(this.shown.id, this.parentItem) : [];
    this.short = firstShortGroup(this.offered, modifier);
    for (const tab of this.tabs) {
      const most = capacityOf(tab.group);
      tab.badgeContent = `${this.countOf(tab.group)}${most === Infinity ? '' : `/${most}`}`;
    }
    const byGroup: Record<Id, ModifierLine[]> = {};
    for (const line of modifier) (byGroup[line.modifiergroupunkid ?? ''] ??= []).push(line);
    this.chosen = Object.entries(byGroup).map(([id, lines]) => ({ id, name: this.nameOfGroup(id), lines }));
  }

  /** On a phone, few of the chosen lines are in sight. */
  private reveal({ modifieritemtranunkid }: ModifierChoice): void {
    const rows = [...this.element.querySelectorAll<HTMLElement>('.modifiers-chosen li')];
    const row = rows.findLast(({ dataset }) => dataset['item'] === String(modifieritemtranunkid));
    row?.scrollIntoView({ block: 'nearest' });
  }

  private wordOf(group: ModifierGroup): string {
    return this.selectedChoice.get(group.id) ?? '';
  }

  private countOf(group: ModifierGroup): number {
    return getModifierCount(group, this.parentItem.modifier);
  }

  private nameOfGroup(id: Id): string {
    return this.storage.read('APP_modifiers')?.[id]?.modifiergroup_name ?? '';
  }

  private tellGroupIsFull(): void {
    void this.zqAlert.showAlertMessage(text('submenugroup.lbl_oopsmsg'), text('submenugroup.lbl_oopsmsg1'));
  }

  private confirmClose(): Promise<boolean | undefined> {
    const [question, title] = [
      text('front_common.lbl_changes_close'),
      text('front_common.lbl_confirm_close'),
    ];
    return unlessDismissed(this.zqAlert.confirm(question, title));
  }
}
