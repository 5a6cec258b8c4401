/*
 * Turns the short notation of the seed's menu section into products, modifier groups, plan prices
 * and menus. Settings pass downwards: a group's `all` applies to its products, a subgroup's `all`
 * overrides it, and a dish's own extras override both. Products and prices are stored as the
 * groups are walked, while the groups themselves are only returned and end up inside the menus. On
 * request, numbered copies of the dishes fill up a large menu by the same path, with fewer default
 * fields.
 */
import type { ModifierChoiceWord, ProductModifierRule } from '../../src/core/records/menu-records.ts';
import type { Seed } from '../core/seed.ts';
import { nextId } from '../core/store.ts';
import {
  menus,
  modifierGroups,
  prices,
  products,
  type Group,
  type MenuEntry,
  type ModifierEntry,
  type Product,
  type SubGroup,
} from './tables.ts';

interface Extras extends Omit<Partial<Product>, 'members' | 'modifiers'> {
  /**
   * The fixed id of the product; without it a new one is drawn.
   */
  $?: string;
  /** The name of one of the dish pictures. */
  picture?: string;
  /** Ids of its modifier groups. */
  modifiers?: string[];
  /** Makes it an item group. A member's name is its variant: "Large". */
  members?: Dish[];
  /** Prices by rate plan. */
  plans?: Record<string, number>;
}

type Dish = [sku: string, name: string, price: number, foodType?: string, extras?: Extras];

interface SeedGroup {
  $?: string;
  name: string;
  /** Fields of all its products. */
  all?: Extras;
  subgroups: (Partial<SubGroup> & { name: string; all?: Extras; dishes: Dish[] })[];
}

/**
 * The id is required here because dishes name their modifier groups by it. `rule` isn't stored
 * with the group: it is copied into each product that uses the group.
 */
interface SeedModifierGroup {
  $: string;
  name: string;
  all?: Extras;
  rule?: Partial<ProductModifierRule>;
  choices?: ModifierChoiceWord[];
  items: [name: string, price: number, entry?: Partial<ModifierEntry>][];
}

interface Section {
  /** What a rate plan multiplies the prices of some categories by. */
  planFactors: { plan: string; factor: number; categories: string[] }[];
  modifierGroups: SeedModifierGroup[];
  groups: SeedGroup[];
  /** All groups unless they are named. */
  menus: { $: string; name: string; groups?: string[] }[];
}

/** The end minute doesn't count, so "23:59" would close the menu for the last minute of the day. */
export const ALWAYS = { inactive_days: '0', active_time_from: '00:00', active_time_to: '24:00' };

/** What a product can't do without. The generated ones carry no more: that halves a large menu. */
const BARE_PRODUCT = { isactive: '1', discountable: '1', printon_kot: '1', printon_receipt: '1' };

const PRODUCT = {
  ...BARE_PRODUCT,
  ...ALWAYS,
  alternate_name_print: '',
  image: '',
  isitemgroup: '0',
  inorder_type: '',
  color: '',
  categoryunkid: '',
  subcategoryunkid: '',
  courseunkid: '',
  taxgroupunkid: '',
  israteinclusive: '0',
  auto_apply_modifier_discount: '0',
  menupriceunkid: '0',
  isopenprice: '0',
  minimum_price: '0',
  maximum_price: '0',
  isopenitem: '0',
  isaskname: '0',
  ask_qty: '0',
  soldbyweight: '0',
  setmenuitem: '0',
  kot_deviceunkid: '',
};

const RULE = {
  ...ALWAYS,
  isitemgroup: '0',
  isforcemodifier: '0',
  minimum_modifier: '0',
  maximum_modifier: '0',
  jump_next: '0',
};
const GENERATED_GROUPS = 40;
const GENERATED_SUBGROUPS = 5;

/**
 * Rounds to hundredths but writes four decimals: 3.456 becomes "3.4600".
 */
const money = (amount: number) => (Math.round(amount * 100) / 100).toFixed(4);

class MenuSeed {
  private readonly section: Section;
  private readonly defaults: Partial<Product>;

  constructor(section: Section, defaults: Partial<Product>) {
    this.section = section;
    this.defaults = defaults;
  }

  modifierGroup({ $: modifiergroupunkid, name, all, choices = [], items }: SeedModifierGroup): void {
    // Each choice becomes a product of its own, without an SKU. The empty `plans` keeps planPrices
    // from adding any price for it. The entry's own fields come last and can override the values
    // set here.
    const entries = items.map(([item, price, entry]) => ({
      productunkid: this.product(['', item, price], { ...all, plans: {} }).productunkid,
      modifieritemtranunkid: nextId(),
      applyrateonsale: price || entry?.isopenprice ? '1' : '0',
      print_qty_on_kot: '1',
      ...entry,
    }));
    modifierGroups.save({ modifiergroupunkid, modifiergroup_name: name, choices, entries });
  }

  /**
   * Stores the products but not the group, which the caller has to place in a menu.
   */
  group({ $ = nextId(), name, all, subgroups }: SeedGroup): Group {
    return {
      menugroupunkid: $,
      menugroup_name: name,
      subgroups: subgroups.map(({ name, all: own, dishes, ...subgroup }) => ({
        ...ALWAYS,
        isitemgroup: '0',
        ...subgroup,
        menusubgroupunkid: nextId(),
        menusubgroup_name: name,
        entries: dishes.map((dish) => this.product(dish, { ...all, ...own })),
      })),
    };
  }

  private product([SKU, name, price, food_type = '', extras]: Dish, inherited: Extras): MenuEntry {
    // The merge is shallow, so a dish that lists its own `modifiers` replaces the inherited list
    // and doesn't extend it. What isn't taken out by name here goes into the product record as it
    // is.
    const {
      $: productunkid = nextId(),
      picture,
      members,
      modifiers,
      plans,
      ...fields
    } = { ...inherited, ...extras };
    // "Burger" with the member "Large" gives a product "Burger, large". Members inherit the
    // fields, the modifiers and the food type, but not the picture, the plan prices or the id.
    const member = ([sku, variant_name, cost, type = food_type, own]: Dish) =>
      this.product([sku, `${name}, ${variant_name.toLowerCase()}`, cost, type, own], {
        ...fields,
        modifiers,
        variant_name,
      });
    // Later spreads win: the defaults, then the picture, then the dish's fields. An item group
    // gets no modifier rules, as its members carry them. The members are stored while this record
    // is being built, so they exist before the group that lists them.
    const product = products.save({
      productunkid,
      SKU,
      product_name: name,
      alternate_name: name,
      price: money(price),
      productpriceunkid: productunkid,
      food_type,
      ...this.defaults,
      ...(picture && { image: `/logo/dishes/${picture}.webp` }),
      ...fields,
      ...(members
        ? { isitemgroup: '1', itemgroupunkid: productunkid, members: members.map(member) }
        : { modifiers: modifiers && Object.fromEntries(modifiers.map((id) => [id, this.rule(id)])) }),
    });
    // An item group has no plan prices of its own; each member gets them in its own call.
    if (!members) this.planPrices(product, plans);
    return { menutranunkid: nextId(), productunkid };
  }

  /**
   * A group without a rule, or an id that isn't in the section, leaves the plain defaults.
   */
  private rule(modifierGroupId: string): ProductModifierRule {
    return { ...RULE, ...this.section.modifierGroups.find((group) => group.$ === modifierGroupId)?.rule };
  }

  private planPrices(product: Product, own?: Record<string, number>): void {
    const factors = this.section.planFactors.filter((f) =>
      f.categories.includes(product.categoryunkid ?? ''),
    );
    // Prices given by the dish replace the factors entirely, and an empty object means none at
    // all. Otherwise a price of 10 with a factor of 0.8 is stored as "8.0000".
    const plans = own ?? Object.fromEntries(factors.map((f) => [f.plan, Number(product.price) * f.factor]));
    for (const [menupriceunkid, price] of Object.entries(plans)) {
      // Repeats the product's conditions beside the price, because findProduct lays this whole row
      // over the product.
      prices.add({
        menupriceunkid,
        productunkid: product.productunkid,
        price: money(price),
        isopenprice: product.isopenprice,
        minimum_price: product.minimum_price,
        maximum_price: product.maximum_price,
        israteinclusive: product.israteinclusive,
        taxgroupunkid: product.taxgroupunkid,
        discountable: product.discountable,
        auto_apply_modifier_discount: product.auto_apply_modifier_discount,
      });
    }
  }
}

/** Numbered variations of the seed's own dishes, for trying a large menu. */
function generatedGroups(count: number, patterns: SeedGroup[]): SeedGroup[] {
  const slots = GENERATED_GROUPS * GENERATED_SUBGROUPS;
  return Array.from({ length: count ? GENERATED_GROUPS : 0 }, (_, group) => {
    // The seed's groups are used in rotation: with 7 of them, the eighth generated group follows
    // the first again.
    const pattern = patterns[group % patterns.length];
    const dishes = pattern.subgroups
      .flatMap((subgroup) => subgroup.dishes)
      .filter(([, , price]) => price > 0);
    // Numbers run through all pages and start at G1. A copy takes only name, price and food type
    // from its dish, so extras such as pictures or members are left behind.
    const dish = (number: number): Dish => {
      const [, name, price, foodType] = dishes[number % dishes.length];
      return [`G${number + 1}`, `${name} No. ${number + 1}`, price, foodType];
    };
    const subgroups = Array.from({ length: GENERATED_SUBGROUPS }, (_, index) => {
      const slot = group * GENERATED_SUBGROUPS + index;
      // Neighbouring pages share an edge, so no number is lost or used twice. With 1001 products
      // over 200 slots, each page gets 5 and the last one, from 995 to 1001, gets 6.
      const [first, end] = [slot, slot + 1].map((edge) => Math.floor((edge * count) / slots));
      return {
        name: `Page ${index + 1}`,
        dishes: Array.from({ length: end - first }, (_, n) => dish(first + n)),
      };
    });
    return { name: `${pattern.name} ${group + 1}`, all: { ...pattern.all, plans: {} }, subgroups };
  });
}

export function seedMenu(source: Seed): void {
  const section = source.section<Section>('menu');
  if (!section) return;
  const menuSeed = new MenuSeed(section, PRODUCT);
  const bareSeed = new MenuSeed(section, BARE_PRODUCT);
  for (const group of section.modifierGroups) menuSeed.modifierGroup(group);
  const generated = generatedGroups(source.options.products, section.groups);
  // Built once and shared, so a group that stands in several menus has the same ids in each.
  const groups = [
    ...section.groups.map((group) => menuSeed.group(group)),
    ...generated.map((group) => bareSeed.group(group)),
  ];
  // A menu that names no groups takes them all, the generated ones included. One that does name
  // some leaves those out, since their ids are drawn only here.
  for (const { $: menuunkid, name, groups: ids } of section.menus) {
    menus.save({
      menuunkid,
      name,
      groups: groups.filter((group) => ids?.includes(group.menugroupunkid) ?? true),
    });
  }
}
