/*
 * Passes what the user does on a register page to the DocumentRegister it is given, which holds
 * the filters, the rows and the open document. A filter handler first writes its choice into the
 * register and then has it load, because the load reads the filters from there. Opening a row or
 * running an action is left to the register too; afterwards the page looks at `current` to decide
 * which pane to bring into view.
 */
import { ChangeDetectionStrategy, Component, type ElementRef, inject, Input, ViewChild } from '@angular/core';
import { IonContent } from '@ionic/angular/ion-content';
import { sameId } from '../../../core/records/values.ts';
import { text, TextPipe } from '../../../core/texts/text.ts';
import { isLive } from '../../../services/inventory/engine/values.ts';
import { HeaderComponent } from '../../../shell/header/header.component.ts';
import { Failures } from '../../../ui/failures.ts';
import { DateFieldComponent } from '../../../ui/fields/date-field.component.ts';
import { FormCheckComponent } from '../../../ui/fields/form-check.component.ts';
import { FormPickComponent } from '../../../ui/fields/form-pick.component.ts';
import { SearchFieldComponent } from '../../../ui/fields/search-field.component.ts';
import { IconDirective } from '../../../ui/icon.directive.ts';
import { NotLoadedComponent } from '../../../ui/lists/not-loaded.component.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';
import { ToolButtonComponent } from '../../../ui/tool-button.component.ts';
import type { DocumentRegister } from './document-register.ts';
import { money } from './grid.ts';
import { LineGridComponent } from './line-grid.component.ts';
import type { RegisterAction, RegisterRow } from './register-definition.ts';
import { statusOfRow } from './register-list.ts';
import { TotalRowsComponent } from './total-rows.component.ts';

/**
 * The id of the dropdown entry that stands for no party. It must differ from every real party id,
 * since choosing it works by finding no party.
 */
const ALL = '0';
/**
 * A status without an entry here gets an empty tone.
 */
const TONES: Partial<Record<string, string>> = {
  CREATED: 'wait',
  PENDING: 'wait',
  APPROVED: 'go',
  REJECTED: 'stop',
  VOIDED: 'stop',
};

/** The whole page of a register: filters and list, and beside them the chosen document with its actions. */
@Component({
  selector: 'document-register',
  imports: [
    DateFieldComponent,
    FormCheckComponent,
    FormPickComponent,
    HeaderComponent,
    IconDirective,
    IonContent,
    LineGridComponent,
    NotLoadedComponent,
    SearchFieldComponent,
    TextPipe,
    ToolButtonComponent,
    TotalRowsComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './document-register.component.html',
  styleUrl: './document-register.component.css',
})
export class DocumentRegisterComponent<Doc extends object> {
  /**
   * Angular sets this after construction, so field initialisers and a constructor can't read it.
   */
  @Input({ required: true }) register!: DocumentRegister<Doc>;

  /**
   * As a static query this is resolved before the first change detection, so the element must not
   * stand inside a conditional block of the template. Its first child has to be the list and its
   * second the detail, for turnTo goes by index.
   */
  @ViewChild('panes', { static: true }) private panes!: ElementRef<HTMLElement>;

  /**
   * A template reaches only members of its component, so the imported functions are repeated as
   * fields.
   */
  protected readonly isLive = isLive;
  protected readonly money = money;
  protected readonly statusOfRow = statusOfRow;

  private readonly modalCtrl = inject(ModalService);
  private readonly failures = new Failures('INVENTORY');

  /**
   * VOIDED has a fixed text, and other statuses take their name from the register's kind. A status
   * that the kind doesn't name gives undefined, hence no tag. For a kind with no statuses at all,
   * only VOIDED yields one.
   */
  protected tag(status: string): { name: string; tone: string } | undefined {
    const name = status === 'VOIDED' ? text('order.lbl_voidedstatus') : this.register.kind.statuses[status];
    return name ? { name, tone: TONES[status] ?? '' } : undefined;
  }

  protected showDay(day: string): void {
    this.register.day = day;
    void this.register.load();
  }

  /**
   * Parties are fetched here if the register has none yet, for instance after a failed first
   * attempt. The list is loaded again only when the choice really changes.
   */
  protected async chooseParty(tap: Event): Promise<void> {
    const { register } = this;
    const { all = '', none } = register.kind.party ?? {};
    // An event forgets its control once it has been handled.
    const anchor = { currentTarget: tap.currentTarget } as Event;
    // loadParties resolves to nothing, so `true` is put in its place; otherwise a finished attempt
    // could not be told from a failed one.
    if (
      !register.parties.length &&
      !(await this.failures.attempt(() => register.loadParties().then(() => true)))
    )
      return;
    // A kind without a `none` text goes on and offers the entry for all parties alone.
    if (!register.parties.length && none) return this.failures.tell(text('front_common.lbl_norecord'), none);
    const selected = { id: register.party?.id ?? ALL };
    const items = [{ id: ALL, value: all }, ...register.parties];
    const chosen = await unlessDismissed(
      this.modalCtrl.openDropdown({ items, selected, showSearchBar: true }, anchor),
    );
    if (!chosen || sameId(chosen.id, selected.id)) return;
    // For the entry of all parties nothing is found, and the undefined that results lifts the
    // filter.
    register.party = register.parties.find(({ id }) => id === chosen.id);
    await register.load();
  }

  /**
   * The load is needed because the status also decides whether voided documents are asked for.
   * Choosing the present status again reloads as well.
   */
  protected async chooseStatus(tap: Event): Promise<void> {
    const { statuses: items, status: selected } = this.register;
    const chosen = await unlessDismissed(this.modalCtrl.openDropdown({ items, selected }, tap));
    if (!chosen) return;
    this.register.status = chosen;
    await this.register.load();
  }

  /**
   * A voided row only brings a warning and may leave an earlier document in the pane. Checking
   * `current` alone would then turn to the wrong document.
   */
  protected async open(row: RegisterRow): Promise<void> {
    await this.register.select(row, true);
    if (isLive(row) && this.register.current) this.turnTo(1);
  }

  /**
   * An action that reloads the list may leave no document open, and then the list is the pane to
   * show.
   */
  protected async run(action: RegisterAction<Doc>): Promise<void> {
    await this.register.run(action);
    if (!this.register.current) this.turnTo(0);
  }

  /** On a phone, list and detail are two pages. */
  protected turnTo(pane: 0 | 1): void {
    // `inline` moves sideways to the start of the pane, while `block: 'nearest'` keeps the
    // vertical movement to the least needed.
    this.panes.nativeElement.children[pane].scrollIntoView({ block: 'nearest', inline: 'start' });
  }
}
