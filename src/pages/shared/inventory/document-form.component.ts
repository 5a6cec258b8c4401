import {
  ChangeDetectionStrategy,
  Component,
  inject,
  Input,
  type OnDestroy,
  type OnInit,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { isUnanswered, Refusal } from '../../../core/api/refusal.ts';
import { RequestError } from '../../../core/api/server-reply.ts';
import { text, TextPipe } from '../../../core/texts/text.ts';
import { isLive } from '../../../services/inventory/engine/values.ts';
import { InventoryApiService } from '../../../services/inventory/inventory-api.service.ts';
import { warnOfOtherDays } from '../../../services/inventory/messages.ts';
import { userId, workingDay } from '../../../services/inventory/setup.ts';
import { HeaderComponent } from '../../../shell/header/header.component.ts';
import { NavigatorService } from '../../../shell/navigator.service.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { Failures } from '../../../ui/failures.ts';
import { DateFieldComponent } from '../../../ui/fields/date-field.component.ts';
import { FormCheckComponent } from '../../../ui/fields/form-check.component.ts';
import { FormFieldComponent } from '../../../ui/fields/form-field.component.ts';
import { FormPickComponent } from '../../../ui/fields/form-pick.component.ts';
import { IconDirective } from '../../../ui/icon.directive.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { stateOf, type DateField, type FormDefinition } from './form-definition.ts';
import { LineGridComponent } from './line-grid.component.ts';
import { TotalRowsComponent } from './total-rows.component.ts';

/** The whole page of a document's form: header fields, lines, totals, and the ways out. */
@Component({
  selector: 'document-form',
  imports: [
    DateFieldComponent,
    FormCheckComponent,
    FormFieldComponent,
    FormPickComponent,
    HeaderComponent,
    IconDirective,
    IonButton,
    IonContent,
    LineGridComponent,
    TextPipe,
    TotalRowsComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { '(window:pagehide)': 'releaseLock()', '(window:beforeunload)': 'holdBack($event)' },
  templateUrl: './document-form.component.html',
  styleUrl: './document-form.component.css',
})
export class DocumentFormComponent implements OnInit, OnDestroy {
  @Input({ required: true }) form!: FormDefinition;

  protected readonly today = workingDay();

  private readonly invApi = inject(InventoryApiService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly nav = inject(NavigatorService);
  private readonly failures = new Failures('INVENTORY');
  private isSaving = false;
  private opened!: ReturnType<typeof stateOf>;
  /** An unanswered save may have been this form's own change. */
  private isUnsure = false;

  ngOnInit(): void {
    this.opened = stateOf(this.form.parts());
    this.nav.mayLeave = async () => !this.wouldLose() || (await this.confirmLoss());
  }

  ngOnDestroy(): void {
    this.releaseLock();
  }

  protected releaseLock(): void {
    const id = this.form.storedId();
    if (id && userId()) void this.invApi.updateNetLock(id, this.form.lockType, 0);
  }

  protected async setDate(field: DateField, control: DateFieldComponent, day: string): Promise<void> {
    const warns = (await field.set(day)) !== false && !field.quiet;
    // The form may have declined the day.
    control.value = field.value();
    if (warns) warnOfOtherDays(this.zqAlert);
  }

  protected async save(print = false): Promise<void> {
    if (this.isSaving) return;
    this.isSaving = true;
    leaveCell();
    try {
      if (!(await this.mayBeSaved())) return;
      await this.loader.during(async () => {
        await this.checkUnchanged();
        const id = await this.form.send();
        if (print) void this.form.print?.(id);
        await this.form.back(true);
      });
    } catch (failure) {
      this.isUnsure ||= failure instanceof Refusal && isUnanswered(failure.reply);
      const code = failure instanceof RequestError && this.form.failureCode;
      this.failures.report(failure, code ? { fallback: `${failure.message} - ${code}` } : {});
    } finally {
      this.isSaving = false;
    }
  }

  protected async cancel(): Promise<void> {
    leaveCell();
    const asks = !this.form.cancelsUnasked?.() && this.form.isChanged();
    if (!asks || (await this.confirmLoss())) await this.form.back();
  }

  /** Before a reload the browser asks in its own words. */
  protected holdBack(unload: Event): void {
    if (userId() && this.wouldLose()) unload.preventDefault();
  }

  /** Cancel is meant. Who opens another page may have forgotten this one, so that any new line counts, too. */
  private wouldLose(): boolean {
    leaveCell();
    const lines = this.form.tables.flatMap((table) => table.lines());
    return this.form.isChanged() || lines.some((line) => line.isNew && isLive(line));
  }

  private async confirmLoss(): Promise<boolean> {
    const { cancelTitle = 'Cancel order' } = this.form;
    const question = text('front_common.lbl_closewindowwithoutsavedchanges');
    return !!(await unlessDismissed(this.invApi.confirm(question, cancelTitle)));
  }

  /** Steps in a register take no lock, and "Unlock" takes it away: a save must not undo what came of them. */
  private async checkUnchanged(): Promise<void> {
    const id = this.form.storedId();
    if (!id) return;
    const { status, marks } = stateOf(await this.form.reread(id));
    if (status !== this.opened.status || (marks !== this.opened.marks && !this.isUnsure))
      throw new Refusal(text('inventoryitem.lbl_changed_elsewhere'));
  }

  private async mayBeSaved(): Promise<boolean> {
    const hasLine = this.form.tables.some((table) => table.lines().some(isLive));
    const problem = this.form.missing?.() || (hasLine ? '' : text('front_common.lbl_itemismandatory'));
    if (problem) return this.failures.refusal(text('front_common.lbl_warning'), problem);
    return (await this.form.mayBeSaved?.()) ?? true;
  }
}

/** A tap on a button doesn't take the focus on every device, and a cell counts only once it is left. */
function leaveCell(): void {
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
}
