import type { Type } from '@angular/core';

/** A component shown in a modal or a popover, which ends with a result `R` or without one. */
export abstract class Dialog<R> {
  /** Ionic sets the one that the component is in. */
  modal?: HTMLIonModalElement;
  popover?: HTMLIonPopoverElement;

  /** Only tells the compiler what `R` is. */
  declare readonly resultType?: R;

  /** Nothing, null, false, 0 and '' all mean "dismissed": the opener's promise rejects with that value. */
  close(result?: R | false | null): void {
    void (this.modal ?? this.popover)?.dismiss(result);
  }
}

export type DialogResult<C> = C extends { readonly resultType?: infer R } ? R : never;

/** A dialog's class, or its `import()` under way: taps are blocked while it loads. */
export type DialogClass<C> = Type<C> | Promise<Type<C>>;

/** The dialog's result, or undefined when it was dismissed. Real errors are thrown on. */
export async function unlessDismissed<R>(dialog: Promise<R>): Promise<R | undefined> {
  try {
    return await dialog;
  } catch (reason) {
    if (reason) throw reason;
    return undefined;
  }
}
