import { ChangeDetectionStrategy, Component, inject } from '@angular/core';
import { TextPipe } from '../../core/texts/text.ts';
import { DialogHeaderComponent } from '../modal/dialog-header.component.ts';
import { Dialog } from '../modal/dialog.ts';
import { ShortcutService } from './shortcut.service.ts';

@Component({
  selector: 'shortcut-list',
  imports: [DialogHeaderComponent, TextPipe],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  template: `
    <header [dialogTitle]="'navigation.lbl_shortcutlist' | text" (dismiss)="close()"></header>
    <div class="scroll">
      <table class="grid">
        <thead>
          <tr>
            <th>{{ 'navigation.lbl_operation' | text }}</th>
            <th>{{ 'navigation.lbl_shortcutkey' | text }}</th>
          </tr>
        </thead>
        <tbody>
          @for (shortcut of shortcuts; track shortcut.operation) {
            <tr>
              <th [title]="shortcut.operationlabel">{{ shortcut.operationlabel }}</th>
              <td>
                <kbd>{{ shortcut.key }}</kbd>
              </td>
            </tr>
          }
        </tbody>
      </table>
    </div>
    <footer></footer>
  `,
})
export class ShortcutListComponent extends Dialog<never> {
  protected readonly shortcuts = inject(ShortcutService).listOfShortcut;
}
