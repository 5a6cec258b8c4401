import type * as Master from '../../src/core/records/master-data.ts';
import type { Seed } from '../core/seed.ts';
import { nextId, tableNamed } from '../core/store.ts';
import type { Fields } from '../core/values.ts';
import { ALWAYS, seedMenu } from './seed-menu.ts';
import { currencies, paymentTypes, reasons, taxGroups } from './tables.ts';

interface Section {
  /** Rows that go into their table as they are, by table name. */
  lists?: Record<string, Fields[]>;
  taxGroups?: (Omit<Master.TaxGroup, 'taxlist'> & {
    $: string;
    taxlist: (Master.TaxDefinition & { $: string })[];
  })[];
  paymentTypes?: (Master.PaymentTypeRecord & { $: string; parameters?: object })[];
  currencies: (Master.Currency & { notes: number[] })[];
  /** Names by reason type. */
  reasons?: Record<string, string[]>;
}

const DEFAULTS: Record<string, Fields> = {
  discount: {
    ...ALWAYS,
    isactive: '1',
    discount_ref_name: '',
    discount_type: '1',
    value: '0',
    ispromodiscount: '0',
    discount_apply_on: '2',
    discount_category_ids: '',
    inorder_type: '',
    opendiscount: '0',
    maximum_value: '0',
    isremarkable: '0',
    istaxexempted: '0',
    isprorate_amount: '0',
    sysdefined: '0',
  },
  extra_charge: { applyon: '0', taxgroupunkid: '', israteinclusive: '0', description: '', sysdefined: '0' },
  business_source: { isactive: '1', menupriceunkid: '' },
  season: { startdate: '', enddate: '' },
};

const TAX = { tax_type: '0', apply_after_discount: '1', apply_after_tax: '', can_exempt: '1' };

const PAYMENT_TYPE = {
  description: '',
  account_code: '',
  reference: '0',
  remark: '0',
  mandatoryreference: '0',
  mandatoryremark: '0',
  extrachargeunkid: '',
  cardprocessing: '0',
  shouldopencashdrawer: '0',
};

function seedLists(source: Seed, lists: Record<string, Fields[]>): void {
  for (const [name, rows] of Object.entries(lists)) {
    const table = tableNamed(name);
    if (!table) throw new Error(`There is no table ${name}.`);
    const booked = name === 'discount' || name === 'extra_charge';
    source.load(
      table,
      booked ? rows.map((row) => ({ linkmasterunkid: nextId(), ...row })) : rows,
      DEFAULTS[name],
    );
  }
}

export function seed(source: Seed): void {
  const section = source.section<Section>('catalog');
  if (!section) return;
  seedLists(source, section.lists ?? {});
  for (const { $: taxgroupunkid, taxlist, ...group } of section.taxGroups ?? []) {
    const taxes = taxlist.map(({ $, ...tax }) => {
      return {
        ...TAX,
        ...tax,
        taxunkid: $,
        linkmasterunkid: $,
        taxgroupdetailunkid: nextId(),
        taxgroupunkid,
      };
    });
    taxGroups.save({ isactive: '1', ...group, taxgroupunkid, taxlist: taxes });
  }
  for (const { $, parameters, ...type } of section.paymentTypes ?? []) {
    const jsondata = parameters ? JSON.stringify(parameters) : '';
    paymentTypes.save({ ...PAYMENT_TYPE, ...type, paymenttypeunkid: $, linkmasterunkid: $, jsondata });
  }
  for (const { notes, ...currency } of section.currencies) {
    const denominations = JSON.stringify(notes.map((note) => ({ Note: String(note), isActive: true })));
    source.load(currencies, [{ ...currency, denominations }]);
  }
  for (const [sysreasontypeunkid, names] of Object.entries(section.reasons ?? {})) {
    for (const reason_name of names) reasons.add({ reason_name, sysreasontypeunkid });
  }
  seedMenu(source);
}
