import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { Common } from '../../core/common.ts';
import { OrderTypeCode } from '../../core/enumerations.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, sameId } from '../../core/records/values.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { BASE_PRICES, RatePlanResolver } from '../../order/engine/rate-plan-resolver.ts';
import { storedMaster } from '../../order/stored-master.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { overrideOf, type RatePlanChoice } from './change-rate-plan.rules.ts';

const NO_CHOICE: RatePlanChoice = { rememberForSession: false, forAllOrderType: false };

/** Puts another price list in place of the one that the outlet's rules give. True after a save. */
@Component({
  selector: 'change-rate-plan',
  imports: [DialogHeaderComponent, IonButton, IonCheckbox, IconDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './change-rate-plan.component.html',
  styleUrl: './change-rate-plan.component.css',
})
export class ChangeRatePlanComponent extends Dialog<true> implements OnInit {
  orderType: number = OrderTypeCode.DineIn;
  tableunkid: Id | null = '';

  protected choice = { ...NO_CHOICE };
  protected season = '';

  private readonly storage = inject(StorageService);
  private readonly modalCtrl = inject(ModalService);
  private readonly zqAlert = inject(AlertService);
  private readonly resolver = new RatePlanResolver(storedMaster);
  private readonly plans = (this.storage.read('APP_RatePlan') ?? []).map((plan) => ({
    id: String(plan.priceunkid),
    value: plan.pricename,
  }));
  private ruleRate: Id = BASE_PRICES;

  ngOnInit(): void {
    this.ruleRate = String(this.resolver.getRatePlanRule(this.orderType, this.tableunkid).rate);
    this.season = this.storage.read('APP_HappyHours')?.[this.resolver.getSessionID()]?.season_name ?? '';
    const { rememberForSession, forAllOrderType } = this.storage.read('ratePlan') ?? NO_CHOICE;
    const rate = this.resolver.getOverRiddenRatePlan(this.orderType) || undefined;
    this.choice = { rate, rememberForSession, forAllOrderType };
  }

  protected get isOverridden(): boolean {
    return this.choice.rate !== undefined;
  }

  /** A plan that the list lacks goes by its number. */
  protected get activeRateName(): string {
    const rate = this.activeRate;
    return this.plans.find(({ id }) => id === rate)?.value ?? (rate === BASE_PRICES ? 'Default' : `#${rate}`);
  }

  protected async openRateSelection(): Promise<void> {
    const data = this.plans.filter(({ id }) => id !== this.activeRate).map((plan) => ({ ...plan }));
    const plan = await unlessDismissed(this.modalCtrl.pickOne({ title: 'Select Rate', data }));
    if (plan?.id && (this.isOverridden || !sameId(plan.id, this.ruleRate))) this.choice.rate = plan.id;
  }

  protected rememberSessionChangeHandler(remember: boolean): void {
    this.choice.rememberForSession = remember;
    this.choice.forAllOrderType &&= remember;
  }

  protected resetOverridden(): void {
    this.choice = { ...NO_CHOICE };
  }

  protected updateRatePlan(): void {
    this.storage.add(
      'ratePlan',
      overrideOf(new Common().getOrderTypeFromNumber(this.orderType), this.choice),
    );
    this.close(true);
    this.zqAlert.showNotification('Rate successfully updated!');
  }

  private get activeRate(): Id {
    return this.choice.rate ?? this.ruleRate;
  }
}
