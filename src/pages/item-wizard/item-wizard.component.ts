import {
  afterNextRender,
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  inject,
  Injector,
  type OnInit,
  output,
  ViewEncapsulation,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import type { ChoiceRow } from '../../core/choice-row.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, sameId } from '../../core/records/values.ts';
import { type TextKey, TextPipe } from '../../core/texts/text.ts';
import type { ItemWizardParams, ItemWizardResult } from '../../order/items/item-dialogs.ts';
import { type ItemRuleResult, QuantityQuestion } from '../../order/items/item-order-rules.ts';
import type { WorkingItem } from '../../order/items/item-records.ts';
import { itemNameFault } from '../../order/items/line.rules.ts';
import { MenuSide } from '../../order/items/menu-side.ts';
import type { KeypadReport } from '../../ui/keypad/keypad-params.ts';
import { KeypadComponent } from '../../ui/keypad/keypad.component.ts';
import { SelectTextDirective } from '../../ui/directives/select-text.directive.ts';
import { focusStart } from '../../ui/modal/dialog-focus.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog } from '../../ui/modal/dialog.ts';
import { TapGuard } from '../../ui/modal/tap-guard.ts';
import { ChoiceListComponent } from '../../ui/pickers/choice-list.component.ts';
import {
  answersOf,
  type Bounds,
  boundsOf,
  isWithin,
  type NumberStep,
  stepsOf,
  type WizardStep,
  type WizardValues,
} from './item-wizard.rules.ts';

const CAPTIONS: Record<WizardStep, { label: TextKey; description: TextKey }> = {
  name: { label: 'item.lbl8', description: 'common.lbl_enter_name' },
  course: { label: 'order.lbl31', description: 'order.lbl27' },
  seat: { label: 'dinein.lbl41', description: 'order.lbl28' },
  price: { label: 'item.lbl30', description: 'front_common.lbl_enterprice' },
  qty: { label: 'common_report.lbl15', description: 'front_common.lbl_enterquantity' },
};

/** Asks, step by step, for what a product still needs to become a line. It never changes the item itself. */
@Component({
  selector: 'item-wizard',
  imports: [
    ChoiceListComponent,
    DialogHeaderComponent,
    IonButton,
    KeypadComponent,
    SelectTextDirective,
    TextPipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  encapsulation: ViewEncapsulation.None,
  host: {
    class: 'dialog wizard',
    '[class.single]': 'steps.length === 1',
    '[class.typed-in]': 'checkPoint.askName',
  },
  templateUrl: './item-wizard.component.html',
  styleUrl: './item-wizard.component.css',
})
export class ItemWizardComponent extends Dialog<ItemWizardResult> implements ItemWizardParams, OnInit {
  item!: WorkingItem;
  checkPoint!: ItemRuleResult;
  pax = 1;
  subGroupCourse?: Id;
  /** The position of the step that has come up. */
  readonly selectIndexChange = output<number>();

  protected readonly captions = CAPTIONS;
  protected title = '';
  protected steps: WizardStep[] = [];
  protected currentStep = 0;
  protected values!: WizardValues;
  protected bounds!: Record<NumberStep, Bounds>;
  protected byWeight = false;
  protected selectedCourse?: ChoiceRow;
  protected readonly courses: ChoiceRow[] = Object.values(inject(StorageService).read('APP_course') ?? {})
    .filter((course) => course.course_name)
    .map((course) => ({ id: course.courseunkid, value: course.course_name }));

  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);
  private readonly menuSide = inject(MenuSide);
  private readonly tapGuard = inject(TapGuard);

  ngOnInit(): void {
    const { item, checkPoint } = this;
    this.title = this.menuSide.shownName(item.product_name, item.alternate_name);
    this.steps = stepsOf(checkPoint);
    this.bounds = boundsOf(item, checkPoint.askQty);
    this.byWeight = checkPoint.askQty === QuantityQuestion.weight;
    this.selectedCourse = this.courses.find(({ id }) => sameId(id, this.subGroupCourse));
    this.values = {
      name: this.title,
      course: String(this.selectedCourse?.id ?? ''),
      seat: '1',
      price: String(Number(item.price)),
      qty: '1',
    };
  }

  protected get step(): WizardStep {
    return this.steps[this.currentStep];
  }

  protected get isLastStep(): boolean {
    return this.currentStep === this.steps.length - 1;
  }

  protected get acceptable(): boolean {
    const { step, values } = this;
    if (step === 'name') return !itemNameFault(values.name);
    // An outlet without any course must still be able to sell the item.
    if (step === 'course') return !!this.selectedCourse || this.courses.length === 0;
    return isWithin(values[step], this.bounds[step]);
  }

  protected answerTo(step: WizardStep): string {
    return step === 'course' ? (this.selectedCourse?.value ?? '') : this.values[step];
  }

  protected checkPipeOperator(event: InputEvent): void {
    if (event.data === '|') event.preventDefault();
  }

  protected openCourseSelection(course: ChoiceRow): void {
    this.selectedCourse = course;
    this.values.course = String(course.id);
    this.nextStep();
  }

  protected enteredValue(step: NumberStep, report: KeypadReport): void {
    this.values[step] = report.value;
    if (!('next' in report)) this.nextStep();
  }

  protected nextStep(): void {
    if (!this.acceptable) return;
    if (!this.isLastStep) return this.updateStep(1);
    this.close({ action: 'punched', data: answersOf(this.item, this.steps, this.values) });
  }

  protected prevStep(): void {
    if (this.currentStep > 0) this.updateStep(-1);
  }

  protected closeModal(): void {
    this.close({ action: 'punched' });
  }

  private updateStep(by: 1 | -1): void {
    this.currentStep += by;
    this.selectIndexChange.emit(this.currentStep);
    // The next step has its keys in the same places: a double tap would answer it unseen.
    this.tapGuard.coverLastTap();
    afterNextRender(() => focusStart(this.element), { injector: this.injector });
  }
}
