import { inject, Injectable } from '@angular/core';
import type {
  ItemDialogs,
  ItemGroupParams,
  ItemWizardParams,
  ItemWizardResult,
  ModifierDialogParams,
  ModifierDialogResult,
} from '../order/items/item-dialogs.ts';
import type { ProductTile } from '../order/items/item-records.ts';
import { FirstPaint } from '../shell/first-paint.ts';
import { ModalService } from '../ui/modal/modal.service.ts';

const wizard = async () => (await import('./item-wizard/item-wizard.component.ts')).ItemWizardComponent;
const itemGroup = async () =>
  (await import('./item-group/item-group-modal.component.ts')).ItemGroupModalComponent;
const modifiers = async () =>
  (await import('./modifier-modal/modifier-modal.component.ts')).ModifierModalComponent;

/** The dialogs on an item's way to the order. None of them is part of the application's start. */
@Injectable()
export class LazyItemDialogs implements ItemDialogs {
  private readonly modalCtrl = inject(ModalService);

  constructor() {
    // Fetched with the order screen, while there is a network. What fails here is reported when it is opened.
    void inject(FirstPaint)
      .passed()
      .then(() => Promise.allSettled([wizard(), itemGroup(), modifiers()]));
  }

  openItemWizard(params: ItemWizardParams): Promise<ItemWizardResult> {
    return this.modalCtrl.openFittedModal(wizard(), params);
  }

  openItemGroup(params: ItemGroupParams): Promise<ProductTile> {
    return this.modalCtrl.openFittedModal(itemGroup(), params);
  }

  openModifiers(params: ModifierDialogParams): Promise<ModifierDialogResult> {
    return this.modalCtrl.openLargeModal(modifiers(), params);
  }
}
