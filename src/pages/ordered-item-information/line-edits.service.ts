import { inject, Injectable } from '@angular/core';
import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { sameId } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { fire } from '../../order/engine/kitchen.ts';
import { OrderItemModel } from '../../order/engine/order-item-model.ts';
import type { Bit, OrderHeader, OrderItemLine } from '../../order/engine/order-record.ts';
import { ItemService } from '../../order/items/item.service.ts';
import { itemNameFault, MAX_SEAT } from '../../order/items/line.rules.ts';
import { MenuSide } from '../../order/items/menu-side.ts';
import { storedMaster } from '../../order/stored-master.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { ModifierModalComponent } from '../modifier-modal/modifier-modal.component.ts';
import { PreparationRemarkComponent } from '../preparation-remark/preparation-remark.component.ts';
import type { ShownLine } from './ordered-item.rules.ts';

/** Asks for one change to a line and makes it, in place. A dismissed question rejects, with nothing changed. */
@Injectable({ providedIn: 'root' })
export class LineEditsService {
  private readonly storage = inject(StorageService);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly itemService = inject(ItemService);
  private readonly menuSide = inject(MenuSide);
  private readonly common = new Common();
  private readonly itemModel = new OrderItemModel(storedMaster);

  async changeItemName(line: ShownLine): Promise<void> {
    const shown = this.menuSide.shownName(line.product_name, line.alternate_name);
    const name = await this.askName(shown);
    if (name === undefined || name === shown) return;
    const fault = itemNameFault(name);
    if (fault) {
      await this.zqAlert.showAlertMessage('Warning', fault);
      return this.changeItemName(line);
    }
    line.product_name = line.alternate_name = line.alternate_name_print = name;
  }

  /** Firing one line ends the hold of its course, but the course's other lines stay held themselves. */
  async holdFireItem(line: ShownLine, hold: Bit): Promise<boolean> {
    if (!(await this.confirmHold(hold, text('discount.lbl16'), text('common_report.lbl61')))) return false;
    if (hold) line.hold = 1;
    else fire(line);
    this.itemModel.updateItemFlag(line);
    if (!hold) this.itemService.doHoldCourse(line.courseunkid, 0, false);
    return true;
  }

  async holdFireCourse(line: ShownLine, hold: Bit): Promise<boolean> {
    if (!(await this.confirmHold(hold, text('order.lbl31')))) return false;
    this.itemService.doHoldCourse(line.courseunkid, hold);
    return true;
  }

  async changeCourse(line: ShownLine): Promise<void> {
    const courses = Object.values(this.storage.read('APP_course') ?? {});
    if (courses.length === 0) return void this.zqAlert.showAlertMessage('Oops', 'No active course found!');
    const data = courses
      .filter((course) => !sameId(course.courseunkid, line.courseunkid))
      .map((course) => ({ id: course.courseunkid, value: course.course_name }));
    const { id } = await this.modalCtrl.pickOne({ title: text('order.lbl27'), data });
    if (!id) return;
    line.courseunkid = id;
    this.stamp(line);
  }

  async changeSeat(line: ShownLine, seats: number | undefined): Promise<void> {
    if (!seats) return void this.zqAlert.showAlertMessage('Oops', 'No more seats available!');
    const { value } = await this.modalCtrl.openKeypadModal({
      title: text('dinein.lbl41'),
      action: 'seat',
      min: 1,
      max: MAX_SEAT,
      initVal: line.pax,
    });
    line.pax = Number(value);
    this.stamp(line);
  }

  async changeRemark(line: OrderItemLine): Promise<void> {
    const { data } = await this.modalCtrl.openFittedModal(PreparationRemarkComponent, {
      remark: line.remark,
    });
    line.remark = data;
  }

  async changeModifier(line: OrderItemLine, guestdata: OrderHeader | undefined): Promise<void> {
    const params = { parentItem: structuredClone(line), guestdata, add: false };
    const { action, data } = await this.modalCtrl.openLargeModal(ModifierModalComponent, params);
    if (action === 'save') line.modifier = data;
  }

  private askName(value: string): Promise<string | undefined> {
    const title = text('front_common.lbl_change_name');
    const [cancel, button] = [text('front_common.lbl_cancel'), text('front_common.lbl_save')];
    return this.zqAlert.askText({ title, name: 'itemName', placeholder: 'Item Name', value, cancel, button });
  }

  private confirmHold(hold: Bit, inTitle: string, inMessage = inTitle): Promise<boolean> {
    const word = hold ? 'Hold' : 'Fire';
    return this.zqAlert.askConfirmation({
      title: `${word} ${inTitle}`,
      message: `${text('submenugroup.lbl_confmsg')} ${word} ${inMessage}?`,
      primaryButton: word,
    });
  }

  private stamp(line: ShownLine): void {
    line.modified_time = DateTimeUtil.getWorkingDateTimeString();
    line.modifiedBy = this.common.getUserID() ?? '';
    if (line.foliodetailunkid) line.updated = 1;
  }
}
