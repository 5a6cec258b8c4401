import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonCheckbox } from '@ionic/angular/ion-checkbox';
import { Common } from '../../core/common.ts';
import type { MenuItemLayout } from '../../core/records/menu-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type TextKey, TextPipe } from '../../core/texts/text.ts';
import { KeepFocusDirective } from '../../ui/directives/keep-focus.directive.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog } from '../../ui/modal/dialog.ts';
import { DEFAULT_COLUMNS } from '../shared/tiles/tiles.rules.ts';
import { displayConfigOf, type MenuPreviewResult } from '../shared/tiles/menu-preview.rules.ts';

const LAYOUTS: { name: MenuItemLayout; label: TextKey; icon: string }[] = [
  { name: 'withImage', label: 'setting.lbl_imageview', icon: 'image-outline' },
  { name: 'withBottomBorderColor', label: 'setting.lbl_colouredfooter', icon: 'tablet-landscape-outline' },
  { name: 'withBackgroundColor', label: 'setting.lbl_withcolor', icon: 'color-fill-outline' },
  { name: 'retailModeView', label: 'setting.lbl_retailmode', icon: 'list-outline' },
];

/** How this terminal shows its menu. It stores nothing: the menu side applies the result. */
@Component({
  selector: 'menu-priview',
  imports: [DialogHeaderComponent, IonButton, IonCheckbox, IconDirective, KeepFocusDirective, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './menu-preview.component.html',
  styleUrl: './menu-preview.component.css',
})
export class MenuPreviewComponent extends Dialog<MenuPreviewResult> {
  private readonly stored = displayConfigOf(new Common().getTerminalConfig().jsondata);

  protected readonly layouts = LAYOUTS;
  /** Both rows begin with the value that stands for "Default". */
  protected readonly columnChoices = [DEFAULT_COLUMNS, 2, 3, 4, 6];
  protected readonly lineChoices = [0, 1, 2, 3, 4, 5];
  protected layout = inject(StorageService).read('MenuItemLayout');
  protected columns = this.stored.column;
  protected textLines = this.stored.noOfLines / 2;
  protected activeItemCodeScane = this.stored.activeItemCodeScane;

  protected ChangeView(layout: MenuItemLayout): void {
    this.layout = layout;
  }

  protected save(): void {
    const { layout, columns, textLines, activeItemCodeScane } = this;
    this.close({ action: 'MenuPreview', data: layout, columns, textLines, activeItemCodeScane });
  }

  protected closeModal(): void {
    this.close({ action: 'closeModal', data: this.activeItemCodeScane });
  }
}
