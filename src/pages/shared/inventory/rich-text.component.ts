/*
 * Wraps a Quill editor as an Angular component. `TOOLS` is the one source for the toolbar, the
 * formats that are let in and the tooltips. The constructor builds the editor once, inside the
 * host element; after that, inputs go in through `ngOnChanges` and the user's changes come out
 * through `edited`. The registrations below are global to Quill and have to run before an editor
 * is made.
 */
import {
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  inject,
  Input,
  type OnChanges,
  output,
  ViewEncapsulation,
} from '@angular/core';
import Quill, { Parchment } from 'quill';

/**
 * Spaces part the channels and a comma with a space parts the colours: '230 0 0, 255 153 0' gives
 * 'rgb(230, 0, 0)' and 'rgb(255, 153, 0)'.
 */
const rgb = (row: string) => row.split(', ').map((colour) => `rgb(${colour.replaceAll(' ', ', ')})`);
const PALETTE = [
  '#000',
  ...rgb('230 0 0, 255 153 0, 255 255 0, 0 138 0, 0 102 204, 153 51 255'),
  ...rgb('255 255 255, 250 204 204, 255 235 204, 255 255 204, 204 232 204, 204 224 245, 235 214 255'),
  ...rgb('187 187 187, 240 102 102, 255 194 102, 255 255 102, 102 185 102, 102 163 224, 194 133 255'),
  ...rgb('136 136 136, 161 0 0, 178 107 0, 178 178 0, 0 97 0, 0 71 178, 107 36 178'),
  ...rgb('68 68 68, 92 0 0, 102 61 0, 102 102 0, 0 55 0, 0 41 102, 61 20 102'),
];
const HUGE = 'xx-large';

/** Tooltip, format, and its value or choices. */
const TOOLS: [string, string, unknown?][] = [
  ['Text Size', 'size', ['small', false, 'large', HUGE]],
  ['Header Size', 'header', [false, 1, 2, 3, 4, 5, 6]],
  ['Font', 'font', [false, 'serif', 'monospace']],
  ['Text Color', 'color', PALETTE],
  ['Background Color', 'background', PALETTE],
  ['Bold', 'bold'],
  ['Italic', 'italic'],
  ['Underline', 'underline'],
  ['Strikethrough', 'strike'],
  ['Align', 'align', []],
  ['Code Block', 'code-block'],
  ['Numbered List', 'list', 'ordered'],
  ['Bulletted List', 'list', 'bullet'],
  ['Indent Less', 'indent', '-1'],
  ['Indent More', 'indent', '+1'],
  ['Clear Format', 'clean'],
];

// A mail has no style sheet, so these are written as styles instead of classes.
const whitelist = ['small', 'large', HUGE];
// The whitelist has to name the same sizes as the Text Size tool, since Quill drops a size that is
// not in it. The tool's `false` stands for no size at all.
Quill.register(
  new Parchment.StyleAttributor('size', 'font-size', { scope: Parchment.Scope.INLINE, whitelist }),
  true,
);
for (const name of ['font', 'align'])
  Quill.register(`formats/${name}`, Quill.import(`attributors/style/${name}`), true);

/** Formatted text, HTML in and out. It keeps only the formats of its toolbar, and links. */
@Component({
  selector: 'rich-text',
  changeDetection: ChangeDetectionStrategy.Eager,
  encapsulation: ViewEncapsulation.None,
  template: '',
  styleUrl: './rich-text.component.css',
})
export class RichTextComponent implements OnChanges {
  /** What it starts with. */
  @Input() html = '';
  @Input() label = '';
  readonly edited = output<string>();

  private readonly editor: Quill;

  constructor() {
    const element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
    // The empty list of Align counts as a value too, so it becomes `{ align: [] }`, which Quill
    // fills with the choices of its theme.
    const toolbar = TOOLS.map(([, format, value]) => (value ? { [format]: value } : format));
    // Clearing is an action of the toolbar, not a format. Links have no button, but have to be
    // named here to survive in HTML that comes in.
    const formats = ['link', ...TOOLS.map(([, format]) => format).filter((format) => format !== 'clean')];
    // Tab leaves the editor.
    const modules = { toolbar: [toolbar], keyboard: { bindings: { tab: null } } };
    this.editor = new Quill(element.appendChild(document.createElement('div')), {
      theme: 'snow',
      formats,
      modules,
    });
    // Quill puts a picker beside each select and hides the select, so without the selects there is
    // one control for each tool, in the order of `TOOLS`. The titles are matched by that position
    // alone.
    element.querySelectorAll<HTMLElement>('.ql-formats > :not(select)').forEach((control, at) => {
      (control.querySelector('.ql-picker-label') ?? control).ariaLabel = control.title = TOOLS[at][0];
    });
    // Quill writes spaces as `&nbsp;`, which would keep lines from wrapping where the text is
    // shown.
    this.editor.on('text-change', () =>
      this.edited.emit(this.editor.getSemanticHTML().replaceAll('&nbsp;', ' ')),
    );
  }

  /**
   * Runs when either input changes, and each time puts `html` in place of the content.
   */
  ngOnChanges(): void {
    Object.assign(this.editor.root, { role: 'textbox', ariaMultiLine: 'true', ariaLabel: this.label });
    // Silent, so that content set from outside does not come back through `edited`.
    this.editor.setContents(this.editor.clipboard.convert({ html: this.html }), 'silent');
  }
}
