/*
 * Gives the registers and forms one shared set of buttons, vendor choices and the way to mail a
 * document. The vendor methods build on one list, mapped once in vendors; both choosers take it
 * from the caller and give back the chosen vendor or undefined. Mailing first gets the settings,
 * then opens the composer or tells the user what is missing.
 */
import { inject, Injectable } from '@angular/core';
import type { ChoiceRow } from '../../../core/choice-row.ts';
import { isEmpty } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import type { MailedDocument, MailSettings } from '../../../services/inventory/document-mail.service.ts';
import { InventoryApiService } from '../../../services/inventory/inventory-api.service.ts';
import { Failures } from '../../../ui/failures.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';
import type { PartyFilter } from './register-definition.ts';

/** The look of the actions that several registers have: `{ ...button('print'), offered, run }`. */
const BUTTONS = {
  print: { label: 'purchaseorder.lbl_print', icon: 'print-outline' },
  email: { label: 'front_common.lbl_email', icon: 'mail-outline', fresh: true },
  duplicate: { label: 'front_common.lbl_duplicate', icon: 'duplicate-outline', fresh: true },
  undo: { label: 'front_common.lbluc', icon: 'arrow-undo-outline', place: 'end', fresh: true },
  recall: { label: 'front_common.lbl_recall', icon: 'create-outline', place: 'end' },
  reject: { label: 'purchaseorder.lbl_reject', icon: 'close-circle-outline', place: 'end', fresh: true },
  complete: { label: 'front_common.lblc', icon: 'checkmark-done-outline', place: 'end', fresh: true },
  receive: { label: 'account.lbl_receive', icon: 'download-outline', place: 'main', fresh: true },
  approve: {
    label: 'purchaseorder.lbl_approve',
    icon: 'checkmark-circle-outline',
    place: 'main',
    fresh: true,
  },
} as const;

/**
 * The table holds only text keys; the label is looked up at each call and replaces the key, so it
 * has to come after the spread.
 */
export const button = (name: keyof typeof BUTTONS) => ({
  ...BUTTONS[name],
  label: text(BUTTONS[name].label),
});

/** `value` is the company, `data` its contact. */
export interface VendorChoice extends ChoiceRow {
  id: string;
  data: string;
}

/** What the registers and forms of several kinds do alike. */
@Injectable({ providedIn: 'root' })
export class CommonActions {
  private readonly invApi = inject(InventoryApiService);
  private readonly modalCtrl = inject(ModalService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('INVENTORY');

  /**
   * A vendor with company "Acme" and name "Jo" becomes { value: "Acme", data: "Jo" }: the company
   * is what the lists show first, the contact comes second.
   */
  async vendors(): Promise<VendorChoice[]> {
    return (await this.invApi.getVendorList()).map(({ id, company, name }) => ({
      id,
      value: company,
      data: name,
    }));
  }

  /**
   * load is a function, so no vendors are requested until the filter calls it.
   */
  vendorFilter(): PartyFilter<VendorChoice> {
    const [all, none] = [text('common.lbl_select_vendor'), text('common.lbl_noactivendor')];
    return { all, none, keptAs: 'lastSelectedVendorunkid', load: () => this.vendors() };
  }

  /**
   * An empty list gives the message and undefined, so a caller handles "nobody there" and "nothing
   * chosen" in the same way.
   */
  async chooseVendor(items: VendorChoice[], id: string, tap: Event): Promise<VendorChoice | void> {
    if (!items.length) return this.noVendors();
    return unlessDismissed(
      this.modalCtrl.openDropdown({ items, selected: { id }, showSearchBar: true }, tap),
    );
  }

  /** From the long list, with contacts: one vendor for many lines. `first` stands before them. */
  async pickVendor(vendors: VendorChoice[], first: VendorChoice[] = []): Promise<VendorChoice | void> {
    // Only the real vendors count: entries in `first` alone don't open the list.
    if (!vendors.length) return this.noVendors();
    // The picker shows desc as the second text, so the contact is copied into it. The rows are
    // copies, and the caller's vendors stay unchanged.
    const data = [...first, ...vendors].map((vendor) => ({ ...vendor, desc: vendor.data }));
    return unlessDismissed(this.modalCtrl.pickOne({ title: 'Select Vendor', data, withDescription: true }));
  }

  /** Opens the composer, if the outlet has a sender and a template for the document. */
  async mail(
    document: Omit<MailedDocument, 'templateid'>,
    settings: () => Promise<MailSettings>,
  ): Promise<void> {
    // Only fetching the settings runs under the loader; it is over before the composer opens.
    const { templateid, mailInfo } = await this.loader.during(settings);
    const hasTemplate = !isEmpty(document.templateunkid);
    if (hasTemplate && mailInfo.fromEmail) {
      // Imported here, so the composer's code is loaded only when a document can really be mailed.
      // The dialog gets the promise and the import isn't awaited first.
      const composer = import('./document-email.component.ts').then(
        (module) => module.DocumentEmailComponent,
      );
      // The caller's document has no templateid, as its type says; it comes from the settings and
      // is added here.
      await unlessDismissed(
        this.modalCtrl.openLargeModal(composer, { document: { ...document, templateid }, mailInfo }),
      );
      return;
    }
    // A template without a sender gives lbl_configemail, neither of them gives
    // lbl_configemailvoucher, and a sender without a template gives lbl_vouchernotconfigured,
    // chosen on the next statement.
    const lacksSender = hasTemplate
      ? 'purchaseorder.lbl_configemail'
      : 'purchaseorder.lbl_configemailvoucher';
    const problem = mailInfo.fromEmail ? 'front_common.lbl_vouchernotconfigured' : lacksSender;
    this.failures.tell(text('front_common.lbl_warning'), text(problem));
  }

  private noVendors(): void {
    this.failures.tell(text('front_common.lbl_norecord'), text('common.lbl_noactivendor'));
  }
}
