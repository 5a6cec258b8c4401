import {
  afterNextRender,
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  ElementRef,
  inject,
  Injector,
  Input,
  type OnInit,
  ViewEncapsulation,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { EventBus } from '../../core/event-bus.ts';
import { Privilege } from '../../core/privileges.ts';
import type { Waiter } from '../../core/records/master-data.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, isOn, sameId } from '../../core/records/values.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import type { OrderHeader, OrderRecord } from '../../order/engine/order-record.ts';
import { OrderService } from '../../order/order.service.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { FormFieldComponent } from '../../ui/fields/form-field.component.ts';
import { FormPickComponent } from '../../ui/fields/form-pick.component.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { OccasionIconComponent } from '../shared/occasion-icon.component.ts';
import { GuestSearchComponent } from './guest-search.component.ts';
import { OrderForm } from './order-form.ts';
import { fieldLooks, refusalNotice } from './order-information.captions.ts';
import {
  type Field,
  type FormValues,
  lacksEInvoiceDetails,
  type LeadingProblem,
  waiterByCode,
  withoutEmptyLists,
  withWaiterOnTable,
} from './order-information.rules.ts';

export type OrderInformationResult = { action: 'SAVE'; data: OrderHeader } | { action: 'CANCEL' };

declare module '../../core/event-bus.ts' {
  interface AppEvents {
    /** The members that are fields of an order's header are taken over by the embedded form. */
    'delivery:guest-selected': object;
    'delivery:start-new-call-order': undefined;
  }
}

/** The picker row that clears a choice. */
const SELECT_ROW_ID = '-1';

/** The header of an order: a dialog, or with `from` the new call order of the delivery pages. */
@Component({
  selector: 'order-information',
  imports: [
    OccasionIconComponent,
    DialogHeaderComponent,
    GuestSearchComponent,
    IonButton,
    FormFieldComponent,
    FormPickComponent,
    TextPipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  encapsulation: ViewEncapsulation.None,
  host: {
    class: 'dialog typed-in',
    '(keydown.enter)': 'handleEnterKey($event)',
    '(focusin)': 'onFocus($event)',
  },
  templateUrl: './order-information.component.html',
  styleUrl: './order-information.component.css',
})
export class OrderInformationComponent extends Dialog<OrderInformationResult> implements OnInit {
  @Input() from?: 'delivery';
  orderType = 0;
  guestdata?: OrderHeader;
  isneworder = true;
  /** Dishes on the order have the prices of its business source, which the user may not change. */
  keepsSource = false;

  private readonly storage = inject(StorageService);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly orderOp = inject(OrderService);
  private readonly eventListener = inject(EventBus);
  private readonly nav = inject(NavigatorService);
  private readonly injector = inject(Injector);
  private readonly destroyRef = inject(DestroyRef);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly common = new Common();

  /** Missing while the embedded form waits for its order. */
  protected orderInfo?: OrderForm;
  protected canSearchGuests = false;
  protected readonly quickPax = ['1', '2', '3', '4', '5', '6', '7', '8', '9'];
  protected readonly canChooseWaiter = this.common.hasPrivilege(Privilege.chooseWaiter);
  protected readonly notificationTypes = this.storage.read('APP_notificationtype') ?? [];
  protected readonly looks = fieldLooks(this.storage.read('Caption')?.guestregCaption);
  protected readonly selectWaiter = `Select ${text('common_report.lbl_waiterreport')}`;
  protected readonly selectSource = `Select ${text('dinein.lbl_selectbusinesssource')}`;

  private readonly waiters = this.storage.read('APP_waiter') ?? [];
  private readonly accounts = this.storage.read('APP_NoChargeAccounts') ?? [];
  private readonly sources = (this.storage.read('APP_businesssource') ?? []).filter(
    ({ isactive }) => String(isactive) !== '0',
  );
  private wholeOrderData?: OrderRecord;
  private isSaving = false;

  protected get waiter() {
    return this.waiters.find((row) => this.holds('waiterunkid', row.waiterunkid));
  }

  protected get selectedbs() {
    return this.sources.find((row) => this.holds('businesssourceunkid', row.businesssourceunkid));
  }

  protected get noChargeAccount() {
    return this.accounts.find((row) => this.holds('nochargeaccount', row.cfaccountunkid));
  }

  ngOnInit(): void {
    if (this.from) void this.startCallOrder();
    else if (this.guestdata) this.initOrderInfo(this.guestdata, Number(this.orderType));
  }

  protected holds(field: Field, value: Id): boolean {
    return sameId(this.orderInfo?.values[field], value);
  }

  protected set(changes: Partial<FormValues>): void {
    this.orderInfo?.patch(changes);
  }

  protected typed(field: Field, value: string): void {
    this.set({ [field]: value });
  }

  protected selectGuest(details: Partial<FormValues>): void {
    this.set(details);
    // The tapped row goes, and would take the focus out of the form with it.
    this.element.focus();
  }

  protected async openWaiterSelectable(): Promise<void> {
    const others = this.waiters.filter((row) => row !== this.waiter);
    const id = await this.pickOrClear(
      this.selectWaiter,
      others.map((row) => ({ id: row.waiterunkid, value: row.waiter_name })),
    );
    if (id !== undefined) this.waiterChange(this.waiters.find((row) => row.waiterunkid === id));
  }

  protected waiterCodeEntered(servercode: string): void {
    const waiter = waiterByCode(this.waiters, servercode);
    this.set({ servercode, waiterunkid: waiter?.waiterunkid ?? '' });
    this.updateWaiterOnTable(waiter);
  }

  protected async openBuisnessSelectable(): Promise<void> {
    if (this.keepsSource)
      return void this.zqAlert.showAlertMessage('Warning', text('order.lbl_source_prices'));
    const others = this.sources.filter((row) => row !== this.selectedbs);
    const id = await this.pickOrClear(
      this.selectSource,
      others.map((row) => ({ id: row.businesssourceunkid, value: row.business_name })),
    );
    if (id !== undefined) this.set({ businesssourceunkid: id });
  }

  protected async openNoChargeSelectable(): Promise<void> {
    if (!this.accounts.length)
      return void this.zqAlert.showAlertMessage('Warning', 'No charge accounts not configured!');
    const data = this.accounts
      .map((row) => ({
        id: row.cfaccountunkid,
        value: row.business_name,
        desc: row.name,
        checked: row === this.noChargeAccount,
      }))
      .sort((a, b) => Number(b.checked) - Number(a.checked));
    const row = await unlessDismissed(
      this.modalCtrl.pickOne({ title: text('payment.lbl_select_account'), data, withDescription: true }),
    );
    if (row?.id) this.set({ nochargeaccount: row.id });
  }

  protected tableNotificationClicked(id: Id): void {
    this.set({ notificationtypeunkid: this.holds('notificationtypeunkid', id) ? '' : id });
  }

  protected async save(): Promise<void> {
    const form = this.orderInfo;
    if (!form || this.isSaving) return;
    const { isValid, leading } = form.validate();
    if (!isValid) return this.refuse(form, leading);
    this.isSaving = true;
    try {
      const account = form.values.nochargeaccount;
      if (!account || (await unlessDismissed(this.orderOp.canContinueNoCharge(account))))
        await this.finish(form.toHeader());
    } finally {
      this.isSaving = false;
    }
  }

  protected closeModal(): void {
    if (this.from) this.eventListener.publish('delivery:start-new-call-order');
    else this.close({ action: 'CANCEL' });
    // Not over a running order: the logout would drop its unsaved lines unasked.
    const isSingleMode = isOn(this.common.getMultiMode().st);
    if (isSingleMode && this.isneworder) this.eventListener.publish('user:loggedout');
  }

  protected handleEnterKey(event: Event): void {
    const target = event.target as HTMLElement;
    if (target.closest('header, footer, guest-search')) return;
    event.preventDefault();
    const next = this.fieldAfter(target);
    if (next) next.focus();
    else if (!(event as KeyboardEvent).repeat) void this.save();
  }

  /** Labels the screen keyboard's Enter key with what it will do. */
  protected onFocus({ target }: Event): void {
    if (!(target instanceof HTMLInputElement) || target.closest('guest-search')) return;
    target.enterKeyHint = this.fieldAfter(target) ? 'next' : 'done';
  }

  /** A screen keyboard has no Tab key: there Enter moves on, and saves only in the last field. */
  private fieldAfter(target: HTMLElement): HTMLElement | undefined {
    if (!matchMedia('(pointer: coarse)').matches) return undefined;
    const fields = [...this.element.querySelectorAll<HTMLElement>('form-field input')];
    return fields.includes(target) ? fields[fields.indexOf(target) + 1] : undefined;
  }

  private async startCallOrder(): Promise<void> {
    this.eventListener.subscribe(
      'delivery:guest-selected',
      (guest) => this.orderInfo?.patch(guest),
      this.destroyRef,
    );
    this.wholeOrderData = await unlessDismissed(this.orderOp.initNewOrder(OrderTypeCode.Delivery));
    if (this.wholeOrderData) this.initOrderInfo(this.wholeOrderData.guestdata, OrderTypeCode.Delivery);
  }

  private initOrderInfo(header: OrderHeader, orderType: number): void {
    const key = this.common.getOrderTypeFromNumber(orderType);
    const config = withoutEmptyLists((key && this.common.getOutletConfig(key)) ?? {}, {
      waiter: this.waiters,
      businesssource: this.sources,
      partytype: this.notificationTypes,
    });
    const eInvoice = isOn(this.common.getCompanysetting().IsEinvoicePortal);
    const isSaved = !isOn(header.isNewOrder);
    this.orderInfo = new OrderForm(header, { orderType, config, eInvoice, isSaved });
    this.canSearchGuests = this.orderInfo.shown.has('fname') && orderType !== OrderTypeCode.Delivery;

    // Only a running order keeps these two choices, and only while they are still on offer.
    if (this.isneworder || !this.selectedbs) this.set({ businesssourceunkid: '' });
    const keepsAccount = isSaved || (!this.isneworder && this.noChargeAccount);
    if (!keepsAccount || orderType !== OrderTypeCode.NoCharge) this.set({ nochargeaccount: '' });
    this.waiterChange(this.waiter);
  }

  private waiterChange(waiter?: Waiter): void {
    this.set({ waiterunkid: waiter?.waiterunkid ?? '', servercode: waiter?.waiter_code ?? '' });
    this.updateWaiterOnTable(waiter);
  }

  /** Stands even when the form is cancelled; the next load of the floor brings the back office's waiter. */
  private updateWaiterOnTable(waiter?: Waiter): void {
    const tableId = this.orderInfo?.header.tableunkid;
    const floors = this.storage.read('APP_floor');
    if (waiter && tableId && floors)
      this.storage.add('APP_floor', withWaiterOnTable(floors, tableId, waiter));
  }

  /** The chosen id, '' for the row that clears the choice, undefined when the picker was closed. */
  private async pickOrClear(title: string, rows: { id: Id; value: string }[]): Promise<Id | undefined> {
    const data = [{ id: SELECT_ROW_ID, value: title }, ...rows];
    const row = await unlessDismissed(this.modalCtrl.pickOne({ title, data }));
    return row?.id === SELECT_ROW_ID ? '' : row?.id;
  }

  private refuse(form: OrderForm, leading?: LeadingProblem): void {
    afterNextRender(() => this.goToFirstProblem(), { injector: this.injector });
    if (!leading && lacksEInvoiceDetails(form.values, form.settings)) {
      void this.zqAlert.showAlertMessage(
        'Error',
        'Please fill all Mandatory Field Like Address, Pincode, City and Guest Name.',
      );
    }
    this.zqAlert.showNotification(...refusalNotice(leading));
  }

  private goToFirstProblem(): void {
    const field = this.element.querySelector<HTMLElement>('[aria-invalid=true]');
    field?.scrollIntoView({ block: 'center' });
    field?.focus({ preventScroll: true });
  }

  private async finish(header: OrderHeader): Promise<void> {
    if (!this.isneworder) {
      Object.assign(header, {
        update: 1,
        updated: 1,
        modified_datetime: DateTimeUtil.getWorkingDateTimeString(),
      });
    }
    if (!this.wholeOrderData) return this.close({ action: 'SAVE', data: header });
    const orderInfo = { ...this.wholeOrderData, guestdata: header };
    await this.nav.setRoot('OrderscreenPage', { orderInfo, openSettlement: false, openFrom: 'DELIVERY' });
  }
}
