import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { ReasonType } from '../../core/enumerations.ts';
import { PropertyFilterPipe } from '../../core/pipes/list.pipes.ts';
import { reasonRows } from '../../core/reason-rows.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { KeepFocusDirective } from '../../ui/directives/keep-focus.directive.ts';
import { SearchFieldComponent } from '../../ui/fields/search-field.component.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog } from '../../ui/modal/dialog.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { partsOf, toggleReason } from './preparation-remark.rules.ts';

/** A line's remark for the kitchen. The text is all there is: a reason is ticked while the text names it. */
@Component({
  selector: 'preparation-remark',
  imports: [
    DialogHeaderComponent,
    IonButton,
    KeepFocusDirective,
    PropertyFilterPipe,
    SearchFieldComponent,
    TextPipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog typed-in' },
  templateUrl: './preparation-remark.component.html',
  styleUrl: './preparation-remark.component.css',
})
export class PreparationRemarkComponent extends Dialog<{ data: string }> implements OnInit {
  remark?: string | null;

  protected readonly reasonItems = reasonRows(
    inject(StorageService).read('APP_reason'),
    ReasonType.PreparationRemark,
  );
  protected searchtext = '';
  protected draft = '';
  protected selectedItems: string[] = [];

  ngOnInit(): void {
    this.write(this.remark ?? '');
  }

  protected write(draft: string): void {
    this.draft = draft;
    this.selectedItems = partsOf(draft);
  }

  protected itemClick(reason: string): void {
    this.write(toggleReason(this.draft, reason));
  }

  protected save(clear: boolean): void {
    this.close({ data: clear || !this.draft.trim() ? '' : this.draft });
  }
}
