import { inject, Injectable } from '@angular/core';
import { Common } from '../../../core/common.ts';
import { Privilege } from '../../../core/privileges.ts';
import type { DiscountDefinition } from '../../../core/records/master-data.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { isOn, type Numeric, sameId } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { openValueLimit } from '../../../order/discounts/discount.rules.ts';
import { DiscountService } from '../../../order/discounts/discount.service.ts';
import { DiscountCalculator } from '../../../order/engine/discount-calculator.ts';
import { isLive } from '../../../order/engine/line-facts.ts';
import type { OrderRecord } from '../../../order/engine/order-record.ts';
import { OrderService } from '../../../order/order.service.ts';
import { storedMaster } from '../../../order/stored-master.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';

const REMARK_LIMIT = 45;
const REMARK_NOTICE_MS = 6000;

type OfferedDiscount = DiscountDefinition & { userunkid?: string };

/** Puts an extra charge or a discount on the whole order. Both answer whether they did. */
@Injectable({ providedIn: 'root' })
export class OrderAdjustments {
  private readonly storage = inject(StorageService);
  private readonly orderOp = inject(OrderService);
  private readonly discountService = inject(DiscountService);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly common = new Common();
  private readonly calculator = new DiscountCalculator(storedMaster);

  async addExtraCharge(order: OrderRecord): Promise<boolean> {
    if (!this.hasLines(order)) return false;
    const applied = order.extrachargedata.filter(isLive);
    const data = (this.storage.read('APP_extracharge') ?? [])
      .filter((charge) => !applied.some((line) => sameId(line.extrachargeunkid, charge.extrachargeunkid)))
      .map((charge) => ({ id: charge.extrachargeunkid, value: charge.chargename, charge }));
    if (!data.length)
      return this.refuse(text('order.lbl_noextracharge'), text('order.lbl_noactiveextrachrge'));

    const picked = await unlessDismissed(this.modalCtrl.pickOne({ title: text('dinein.lbl43'), data }));
    if (!picked) return false;
    const { finalTotal, basepriceTotal } = this.orderOp.calculateOrderAmount(order);
    order.extrachargedata.push(
      this.orderOp.calculateExtracharge({ ...picked.charge }, finalTotal, basepriceTotal),
    );
    return true;
  }

  async addDiscount(order: OrderRecord): Promise<boolean> {
    const discount = this.hasLines(order) && (await this.pickDiscount(order));
    if (!discount) return false;
    const discountvalue = isOn(discount.opendiscount) ? await this.promptAmount(discount) : discount.value;
    if (discountvalue === undefined) return false;
    const remark = isOn(discount.isremarkable) ? await this.promptRemark() : '';
    if (remark === undefined) return false;

    const chosen = { ...discount, discountvalue, remark, ...(remark && { discount_ref_name: remark }) };
    return !!(await unlessDismissed(this.discountService.applyOrderDiscount(chosen, order)));
  }

  private async pickDiscount(order: OrderRecord): Promise<OfferedDiscount | false> {
    const offered = await this.offeredDiscounts(order);
    if (!offered) return false;
    if (!offered.length) {
      return this.refuse(text('front_common.lbl_no_discount'), text('front_common.lbl_dont_have_discount'));
    }
    const data = offered.map((discount) => ({
      id: discount.discountunkid,
      value: discount.discount_name,
      discount,
    }));
    return (
      (await unlessDismissed(this.modalCtrl.pickOne({ title: 'Select Discount', data })))?.discount ?? false
    );
  }

  /** A user without the right gets those of a manager who signs for them. */
  private async offeredDiscounts({
    guestdata,
    discountdata,
  }: OrderRecord): Promise<OfferedDiscount[] | false> {
    if (this.common.hasPrivilege(Privilege.orderDiscount)) {
      return this.calculator.getOrderDiscount(guestdata.type, discountdata);
    }
    const manager = await unlessDismissed(
      this.orderOp.managerConfirmation<DiscountDefinition>('OrderDiscount'),
    );
    if (!manager) return false;
    if (!manager.data.length) {
      return this.refuse('No Discount', 'You are not assigned any discount for the order level.');
    }
    return this.calculator
      .getOrderDiscount(guestdata.type, discountdata, manager.data)
      .map((discount) => ({ ...discount, userunkid: manager.userunkid }));
  }

  private async promptAmount(discount: DiscountDefinition): Promise<Numeric | undefined> {
    const entered = await unlessDismissed(
      this.modalCtrl.openKeypadModal({
        title: text('discount.lbl7'),
        action: 'Discount',
        min: 0,
        max: openValueLimit(discount),
        initVal: 0,
        showDot: true,
      }),
    );
    return Number(entered?.value) > 0 ? entered?.value : undefined;
  }

  /** Stays open, with what was typed, until the remark will do. */
  private async promptRemark(): Promise<string | undefined> {
    let accepted: string | undefined;
    const save = (values: Record<string, string>) => {
      const remark = values['remark'].trim();
      if (!remark) return this.refuse(text('discount.lbl_warning'), text('discount.lbl_mandatoryremark'));
      if (remark.length < REMARK_LIMIT) accepted = remark;
      else this.zqAlert.showNotification('Remark must be less than 45 characters.', REMARK_NOTICE_MS);
      return !!accepted;
    };
    await this.zqAlert.awaitPrompt(
      text('discount.lbl_remark'),
      '',
      [{ name: 'remark', placeholder: text('discount.lbl_discountremark') }],
      [{ text: 'Cancel' }, { text: 'Save', handler: save }],
    );
    return accepted;
  }

  private hasLines({ orderdata }: OrderRecord): boolean {
    return (
      orderdata.length > 0 ||
      this.refuse(text('front_common.lbl_warning'), text('order.lbl_notplacedorderyet'))
    );
  }

  private refuse(title: string, message: string): false {
    void this.zqAlert.showAlertMessage(title, message);
    return false;
  }
}
