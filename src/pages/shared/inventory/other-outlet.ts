import { inject } from '@angular/core';
import { Common } from '../../../core/common.ts';
import type { InventoryItem } from '../../../core/records/master-data.ts';
import { sameId, type Id } from '../../../core/records/values.ts';
import { text } from '../../../core/texts/text.ts';
import { InventoryApiService } from '../../../services/inventory/inventory-api.service.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { Failures } from '../../../ui/failures.ts';
import { LoaderService } from '../../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';
import type { PickField } from './form-definition.ts';
import type { ListQuery, PartyFilter } from './register-definition.ts';

// What indents and transfers share: they go from one outlet to another.

export interface StoreChoice {
  id: Id;
  value: string;
}

export const RECEIVED = 'RECEIVED';
const NO_STORE = 'No active outlet found!';

const otherStores = (): StoreChoice[] =>
  new Common()
    .getOutletList('STORE', false, false)
    .map(({ outletunkid, outlet_name }) => ({ id: outletunkid, value: outlet_name }));

export const storeFilter = (): PartyFilter<StoreChoice> => ({
  all: text('common.lbl_select_outlet'),
  none: NO_STORE,
  keptAs: 'lastSelectedOutletunkid',
  load: () => Promise.resolve(otherStores()),
});

/** What this outlet has sent, and what is addressed to it. */
export const sentAndReceived = (sentTab: string) => [
  { id: sentTab, label: text('inventoryitem.lbl_forward') },
  { id: RECEIVED, label: text('inventoryitem.lbl_receive') },
];

/** Sender and addressee of the documents on a tab; "0" is any. */
export function endsOf({ outletunkid: own, party, tab }: ListQuery): { from: Id; to: Id } {
  const other = String(party?.id ?? '0');
  return tab === RECEIVED ? { from: other, to: own } : { from: own, to: other };
}

interface Ends {
  outlet_name?: string;
  to_outletname?: string;
  /** Rows of a list may lack it. */
  to_outletunkid?: Id;
}

/** An addressee under its present name, if it is still a store. */
export function otherEnd(
  { outlet_name = '', to_outletname = '', to_outletunkid: to }: Ends,
  tab: string,
): string {
  if (tab === RECEIVED) return outlet_name;
  return otherStores().find(({ id }) => sameId(id, to))?.value ?? to_outletname;
}

export interface AddresseeOptions {
  header(): { to_outletunkid: Id; to_outletname?: string };
  hasLines(): boolean;
  /** False when the user steps back. */
  removeLines(): Promise<boolean>;
}

/** The outlet that a form's document goes to, and the items that it carries. Made where `inject` works. */
export class Addressee {
  readonly field: PickField = {
    type: 'pick',
    label: text('common.lbl_outlet'),
    placeholder: 'Select Outlet',
    value: () => this.options.header().to_outletname ?? '',
    open: () => unlessDismissed(this.openOutletSelection()),
  };

  private readonly options: AddresseeOptions;
  private readonly invApi = inject(InventoryApiService);
  private readonly modalCtrl = inject(ModalService);
  private readonly zqAlert = inject(AlertService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('INVENTORY');
  private readonly stores = otherStores();
  private carried?: Set<string>;

  constructor(options: AddresseeOptions) {
    this.options = options;
  }

  get isChosen(): boolean {
    return !!this.options.header().to_outletunkid;
  }

  /** For the button that adds lines: they depend on the outlet. */
  readonly lacks = (): string | undefined =>
    this.isChosen ? undefined : text('inventoryitem.lbl_outlet_first');

  /** Every item, until a list could be read. */
  carries(item: InventoryItem): boolean {
    return this.carried?.has(String(item.itemmasterunkid)) ?? true;
  }

  /** Takes the present name of the header's outlet, and reads its items. */
  async load(): Promise<void> {
    const header = this.options.header();
    const id = header.to_outletunkid;
    if (!id) return;
    header.to_outletname = this.stores.find((store) => sameId(store.id, id))?.value ?? header.to_outletname;
    const rows = await this.loader.during(() => this.invApi.getOutletItemDetail(id)).catch(this.failures.log);
    if (rows) this.carried = new Set(rows.map((row) => String(row.itemmasterunkid)));
  }

  /** No line is given up before it is known that there is another outlet to choose. */
  private async openOutletSelection(): Promise<void> {
    const header = this.options.header();
    const data = this.stores.filter(({ id }) => !sameId(id, header.to_outletunkid));
    if (!data.length) return this.failures.tell('No Record', NO_STORE);
    if (this.options.hasLines()) {
      const [question, title] = [text('submenugroup.lbl_delete_cnfmsg'), text('submenugroup.lbl_dltconfmsg')];
      if (!(await this.zqAlert.confirm(question, title)) || !(await this.options.removeLines())) return;
    }
    header.to_outletunkid = (await this.modalCtrl.pickOne({ title: 'Select Outlet', data })).id;
    await this.load();
  }
}
