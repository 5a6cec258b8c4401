let lastId = 0;

function idOf(element: Element): string {
  return (element.id ||= `dialog-part-${++lastId}`);
}

/**
 * Makes the component itself the dialog that a screen reader announces, by its heading and its
 * `data-message`. Ionic's frame can't be that: from its shadow tree no id reaches the content.
 */
export function nameDialog(overlay: HTMLElement, content: HTMLElement): void {
  for (const frame of [overlay, overlay.shadowRoot?.querySelector('[role=dialog]')]) {
    frame?.removeAttribute('role');
    frame?.removeAttribute('aria-modal');
  }
  content.role ??= 'dialog';
  content.ariaModal = 'true';
  content.tabIndex = -1;
  const heading = content.querySelector('h1, h2');
  const message = content.querySelector('[data-message]');
  if (heading) content.setAttribute('aria-labelledby', idOf(heading));
  if (message) content.setAttribute('aria-describedby', idOf(message));
}

/** The first `data-autofocus`; one marked "desk" only where it brings up no screen keyboard. */
export function focusStart(content: HTMLElement): void {
  const hasMouse = matchMedia('(pointer: fine)').matches;
  const selector = hasMouse ? '[data-autofocus]' : '[data-autofocus]:not([data-autofocus=desk])';
  focus(content.querySelector<HTMLElement>(selector) ?? content);
}

/** For a page that has come up: whoever is typing in it already stays in his field. */
export function offerStart(page: HTMLElement): void {
  if (!page.contains(document.activeElement)) focusStart(page);
}

/** Ionic's controls keep the element that takes the focus inside them. */
export function focus(element: HTMLElement): void {
  const inner = element.localName.startsWith('ion-')
    ? (element.shadowRoot ?? element).querySelector<HTMLElement>('input, textarea, button, [tabindex]')
    : null;
  (inner ?? element).focus({ preventScroll: true });
}
