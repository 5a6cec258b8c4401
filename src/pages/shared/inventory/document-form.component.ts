/*
 * Runs the life of a document's form: opening, leaving, cancelling and saving, while the
 * FormDefinition supplies what differs between kinds. On opening it notes the document's content,
 * and later compares against it to see whether work would be lost or somebody else has changed the
 * document. A save passes the form's checks, then the question of a possible second copy, then the
 * comparison with the stored document, and is sent last. A save without an answer is remembered,
 * so that the next attempt can allow for it.
 */
import {
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  inject,
  Input,
  type OnDestroy,
  type OnInit,
  type QueryList,
  ViewChildren,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { Refusal } from '../../../core/api/refusal.ts';
import { RequestError } from '../../../core/api/server-reply.ts';
import { text, TextPipe } from '../../../core/texts/text.ts';
import { isLive } from '../../../services/inventory/engine/values.ts';
import { InventoryApiService } from '../../../services/inventory/inventory-api.service.ts';
import { wentUnanswered } from '../../../services/inventory/inventory-client.ts';
import { warnOfOtherDays } from '../../../services/inventory/messages.ts';
import { userId, workingDay } from '../../../services/inventory/setup.ts';
import { HeaderComponent } from '../../../shell/header/header.component.ts';
import { leaveField, NavigatorService } from '../../../shell/navigator.service.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { Failures } from '../../../ui/failures.ts';
import { DateFieldComponent } from '../../../ui/fields/date-field.component.ts';
import { FormCheckComponent } from '../../../ui/fields/form-check.component.ts';
import { FormFieldComponent } from '../../../ui/fields/form-field.component.ts';
import { FormPickComponent } from '../../../ui/fields/form-pick.component.ts';
import { IconDirective } from '../../../ui/icon.directive.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { contentOf } from './document-content.ts';
import { writtenOn } from './document-lists.ts';
import type { DateField, FormDefinition } from './form-definition.ts';
import { LineGridComponent } from './line-grid.component.ts';
import { TotalRowsComponent } from './total-rows.component.ts';
import { UnansweredSaves } from './unanswered-saves.ts';

/**
 * Up to and including this width of the window, the totals go under the lines.
 */
const TABLET_WIDTH = 1100;
/** With the spaces around both, and a scroll bar. */
const TOTALS_WIDTH = 332;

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
  host: {
    '(window:pagehide)': 'releaseLock(true)',
    '(pointerdown)': 'pressed = $event.target',
    '(keydown)': 'pressed = null',
  },
  templateUrl: './document-form.component.html',
  styleUrl: './document-form.component.css',
})
export class DocumentFormComponent implements OnInit, OnDestroy {
  @Input({ required: true }) form!: FormDefinition;

  protected readonly today = workingDay();
  @ViewChildren(LineGridComponent) private grids?: QueryList<LineGridComponent>;
  /** By the last tap, until a key is pressed. */
  protected pressed: EventTarget | null = null;

  private readonly invApi = inject(InventoryApiService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly nav = inject(NavigatorService);
  private readonly failures = new Failures('INVENTORY');
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  /**
   * Set before the first await in save, so that a second tap can't send the document twice.
   */
  private isSaving = false;
  /** What the back office may hold: the document as it was opened, and what unanswered saves have sent since. */
  private readonly own = new Set<string>();
  private readonly unanswered = new UnansweredSaves();
  private opened = '';

  ngOnInit(): void {
    // Must run before the user can edit: wouldLose compares with this content, and checkUnchanged
    // accepts it as known.
    this.own.add((this.opened = contentOf(this.form.record())));
    this.nav.work = { isUnderWay: () => this.wouldLose(), giveUp: () => this.confirmLoss() };
  }

  ngOnDestroy(): void {
    this.releaseLock();
  }

  /** The totals stand there. Where the lines need that room, they go under them. */
  protected get hasRoomBeside(): boolean {
    // Without grids the need is 0. In a window of 1400, lines that need 1000 leave 400, more than
    // 332, so the totals stand beside them; lines that need 1100 leave 300, and the totals go
    // under.
    const needed = this.grids?.map((grid) => grid.needed) ?? [];
    return innerWidth > TABLET_WIDTH && innerWidth - Math.max(0, ...needed) > TOTALS_WIDTH;
  }

  protected releaseLock(isUnloading = false): void {
    // A form may name another lock than that of its own document. A new document has no id and so
    // nothing to release.
    const { id, type } = this.form.holds?.() ?? { id: this.form.storedId(), type: this.form.lockType };
    if (id && userId()) void this.invApi.releaseLock(id, type, isUnloading);
  }

  protected isButton(target: EventTarget | null): boolean {
    return target instanceof Element && !!target.closest('button, ion-button');
  }

  protected async setDate(field: DateField, control: DateFieldComponent, day: string): Promise<void> {
    if (day === field.value()) return;
    // Only a result of exactly false means declined; a setter that returns nothing has accepted
    // the day.
    const warns = (await field.set(day)) !== false && !field.quiet;
    // The form may have declined the day.
    control.value = field.value();
    if (warns) warnOfOtherDays(this.zqAlert);
  }

  protected async save(print = false): Promise<void> {
    if (this.isSaving) return;
    this.isSaving = true;
    leaveField();
    const { form } = this;
    // Read before sending, as both the way back and the note of an unanswered save need it. A form
    // without a date field uses the working day.
    const day = form.fields.find((field) => field.type === 'date')?.value() ?? this.today;
    let sent = '';
    try {
      // Faults in the form come first, so that nobody is asked about a second copy of a document
      // that can't be saved yet.
      if (!(await this.mayBeSaved()) || !(await this.mayBeSecond())) return;
      await this.loader.during(async () => {
        await this.checkUnchanged();
        // Filled after the comparison and just before sending. While it is empty, a failure can't
        // be taken for a save that may have arrived.
        sent = contentOf(form.record());
        const id = await form.send();
        // Not awaited, so printing doesn't hold up the way back.
        if (print) void form.print?.(id);
        await form.back({ YMDDate: day, savedId: id });
      });
    } catch (failure) {
      if (sent && wentUnanswered(failure)) {
        // The save may have arrived although no answer came. Without this, the next attempt would
        // find the user's own changes stored and refuse them as somebody else's.
        this.own.add(sent);
        this.unanswered.add({ query: writtenOn(day, form.party?.()), total: form.total?.() });
      }
      const code = failure instanceof RequestError && form.failureCode;
      this.failures.report(failure, code ? { fallback: `${failure.message} - ${code}` } : {});
    } finally {
      this.isSaving = false;
    }
  }

  protected async cancel(): Promise<void> {
    leaveField();
    const asks = !this.form.cancelsUnasked?.() && this.form.isChanged();
    if (!asks || (await this.confirmLoss())) await this.form.back();
  }

  /** Cancel is meant. Who opens another page may have forgotten this one, so that any change counts. */
  private wouldLose(): boolean {
    const { form } = this;
    // A new document with a live line counts as work, even if the form itself reports no change.
    const isUnsaved = !form.storedId() && form.tables.some((table) => table.lines().some(isLive));
    return isUnsaved || form.isChanged() || contentOf(form.record()) !== this.opened;
  }

  private async confirmLoss(): Promise<boolean> {
    const { cancelTitle = 'Cancel order' } = this.form;
    const question = text('front_common.lbl_closewindowwithoutsavedchanges');
    // Stepping back from the question counts as no, and the form stays open.
    return !!(await unlessDismissed(this.zqAlert.confirm(question, cancelTitle)));
  }

  /** Steps in a register take no lock, and "Unlock" takes it away: a save must not undo what came of them. */
  private async checkUnchanged(): Promise<void> {
    const id = this.form.storedId();
    // A new document has nothing stored to compare. Otherwise the stored content must equal the
    // opened one or one sent by an unanswered save.
    if (id && !this.own.has(contentOf(await this.form.reread(id))))
      throw new Refusal(text('inventoryitem.lbl_changed_elsewhere'));
  }

  /** A new document whose save had no answer may be there already. */
  private async mayBeSecond(): Promise<boolean> {
    const { form } = this;
    // The order matters: stored documents and watched forms pass without a look at the unanswered
    // saves.
    return !!form.storedId() || !!form.isWatched?.() || this.unanswered.maySaveAgain(form.list);
  }

  private async mayBeSaved(): Promise<boolean> {
    const { form } = this;
    const title = text('front_common.lbl_warning');
    // The index of a problem is used below to find its element, so hidden fields have to drop out
    // here, and the children of the form must follow the order of the fields.
    const fields = form.fields.filter((field) => !field.hidden?.());
    const problems = fields.map((field) => ('lacks' in field ? field.lacks?.() : undefined));
    const at = problems.findIndex(Boolean);
    if (at >= 0) {
      // The warning gives the focus back to it.
      const field = this.element.querySelector('.form')?.children[at];
      field?.querySelector<HTMLElement>('input, textarea, button')?.focus();
      return this.failures.refusal(title, problems[at] ?? '');
    }
    const hasLine = form.tables.some((table) => table.lines().some(isLive));
    // The form's own complaint comes before the general one that there is no live line. Removed
    // lines don't count.
    const problem = form.missing?.() || (hasLine ? '' : text('front_common.lbl_itemismandatory'));
    if (problem) return this.failures.refusal(title, problem);
    // A form without a check of its own passes.
    return (await form.mayBeSaved?.()) ?? true;
  }
}
