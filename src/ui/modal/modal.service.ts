import { DestroyRef, inject, Injectable, NgZone } from '@angular/core';
import type { ChoiceRow } from '../../core/choice-row.ts';
import type { KeypadParams, KeypadResult } from '../keypad/keypad-params.ts';
import type { ManagerApproval, ManagerOperation } from '../manager/manager-check.ts';
import type { DropdownParams, MultiSelectableParams, SelectableParams } from '../pickers/picker-params.ts';
import { DialogHost, type DialogRequest, type OpenDialog } from './dialog-host.ts';
import type { Dialog, DialogClass, DialogResult } from './dialog.ts';
import { lazyDialogs } from './lazy-dialogs.ts';

const PRELOAD_AFTER_MS = 2000;

type Opener = <C extends Dialog<unknown>>(
  component: DialogClass<C>,
  params?: NoInfer<Partial<C>>,
  cssClass?: string,
) => Promise<DialogResult<C>>;

/**
 * Opens every modal and popover. The promise resolves with the dialog's result, and rejects with
 * nothing, null, false, 0 or '' when it was closed with that (see `unlessDismissed`). Injected as `modalCtrl`.
 */
@Injectable({ providedIn: 'root' })
export class ModalService {
  private readonly host = inject(DialogHost);
  private readonly openDialogs = new Set<OpenDialog>();

  readonly createModal = this.opener('');
  /** Fills the screen. */
  readonly openDefaultModal = this.createModal;
  readonly openSmallModal = this.opener('small-popup');
  readonly openDownloadAppModel = this.opener('small-downloadapp-popup');
  readonly openMediumModal = this.opener('medium-popup');
  /** As high as its content and as wide as its `--dialog-width`; on a phone it stands on the lower edge. */
  readonly openFittedModal = this.opener('fitted-popup');
  readonly openLargeModal = this.opener('large-popup');
  readonly openSelectableModal = this.opener('selectable-modal');

  constructor() {
    // "No Internet" must not need the network. What fails here is reported when it is opened.
    const preload = () => void Promise.allSettled(Object.values(lazyDialogs).map((load) => load()));
    const timer = inject(NgZone).runOutsideAngular(() => setTimeout(preload, PRELOAD_AFTER_MS));
    inject(DestroyRef).onDestroy(() => clearTimeout(timer));
  }

  openKeypadModal(params: KeypadParams, cssClass = ''): Promise<KeypadResult> {
    return this.openSmallModal(lazyDialogs.keypad(), { ...params, isModal: true }, cssClass);
  }

  /** The list picker in single choice. */
  pickOne<Row extends ChoiceRow>(params: SelectableParams<Row>): Promise<Row> {
    return this.openSelectableModal(lazyDialogs.selectable(), params) as Promise<Row>;
  }

  /** The list picker in multi choice: the ticked rows, possibly none. */
  pickMany<Row extends ChoiceRow>(params: MultiSelectableParams<Row>): Promise<Row[]> {
    const picked = this.openSelectableModal(lazyDialogs.selectable(), { ...params, canMultiSelect: true });
    return picked as Promise<Row[]>;
  }

  /** The manager prompt; it needs the network. `withdrawn`: nobody has to approve it any more. */
  askManager<Discount = unknown>(
    operation: ManagerOperation,
    subject = '',
    withdrawn?: AbortSignal,
  ): Promise<ManagerApproval<Discount>> {
    const params = { operation, subject };
    const request = { component: lazyDialogs.manager(), params, cssClass: 'small-popup' };
    return resultOf<ManagerApproval<Discount>>(this.show(request, withdrawn));
  }

  /** Opens under the tapped control; a tap beside it dismisses it. */
  createPopover<C extends Dialog<unknown>>(
    component: DialogClass<C>,
    event: Event,
    data: NoInfer<Partial<C>> = {},
    cssClass = '',
  ): Promise<DialogResult<C>> {
    return resultOf(this.show(popover(component, event, data, cssClass)));
  }

  openDropdown<Row extends ChoiceRow>(data: DropdownParams<Row>, event: Event): Promise<Row> {
    return this.createPopover(lazyDialogs.dropdown(), event, data) as Promise<Row>;
  }

  /** Resolves on every close; the ticks are in the rows that were passed. */
  async openMultiDropdown(data: DropdownParams, event: Event): Promise<void> {
    await this.show(popover(lazyDialogs.dropdown(), event, data));
  }

  /** Closes every modal and popover without a result, also those that are just opening. */
  dismissAllOpenModel(): void {
    for (const dialog of this.openDialogs) dialog.dismiss();
  }

  private opener(sizeClass: string): Opener {
    return (component, params = {}, cssClass = '') =>
      resultOf(this.show({ component, params, cssClass: `${sizeClass} ${cssClass}`.trim() }));
  }

  private async show(request: DialogRequest, withdrawn?: AbortSignal): Promise<unknown> {
    const dialog = this.host.open(request);
    withdrawn?.addEventListener('abort', () => dialog.dismiss());
    this.openDialogs.add(dialog);
    try {
      return await dialog.closed;
    } finally {
      this.openDialogs.delete(dialog);
    }
  }
}

function popover(
  component: DialogClass<unknown>,
  event: Event,
  params: object,
  cssClass = '',
): DialogRequest {
  // The control that listens, not the icon in it that happened to be hit.
  const anchor = event.currentTarget ?? event.target ?? document.body;
  return { component, params, cssClass: `inv-item ${cssClass}`.trim(), anchor };
}

async function resultOf<R>(closed: Promise<unknown>): Promise<R> {
  const value = await closed;
  if (!value) throw value;
  return value as R;
}
