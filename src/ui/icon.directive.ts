import { Directive, ElementRef, inject, Input } from '@angular/core';
import { icons } from '../theme/icons.ts';

const sources: Partial<Record<string, string>> = icons;
const drawings = new Map<string, DocumentFragment>();

/**
 * One of the bundled icons: `<app-icon name="print-outline" />`. It is drawn in the frame in which it appears,
 * and costs a fraction of Ionic's own element.
 */
@Directive({ selector: 'app-icon', host: { role: 'img' } })
export class IconDirective {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;

  @Input({ required: true }) set name(name: string) {
    this.element.replaceChildren(drawingOf(name).cloneNode(true));
  }
}

/** Empty for a name that isn't bundled. */
function drawingOf(name: string): DocumentFragment {
  let drawing = drawings.get(name);
  if (!drawing) {
    const dataUrl = sources[name.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase())] ?? '';
    const template = document.createElement('template');
    template.innerHTML = dataUrl.slice(dataUrl.indexOf('<svg'));
    drawings.set(name, (drawing = template.content));
  }
  return drawing;
}
