import { TestBed } from '@angular/core/testing';
import { page, userEvent } from 'vitest/browser';
import type { ChoiceRow } from '../../core/choice-row.ts';
import { discounts, floors, manyRows, rowsOf } from '../../pages/kit/kit-samples.ts';
import { button, option, outcome, prepareKit, shown, textsOf } from '../../testing/dialog-gestures.ts';
import { FormSelectComponent } from '../fields/form-select.component.ts';
import { ModalService } from '../modal/modal.service.ts';
import { MultiSelectDropdownComponent } from './multi-select-dropdown.component.ts';
import { NavigateSelectableComponent } from './navigate-selectable.component.ts';

let modalCtrl: ModalService;
const search = page.getByRole('combobox');
const selectAll = page.getByRole('checkbox');
const listed = () => textsOf('[role=option] b');
const ids = (rows: ChoiceRow[]) => rows.map((row) => row.id);

beforeEach(async () => {
  await prepareKit();
  modalCtrl = TestBed.inject(ModalService);
});

describe('the list picker', () => {
  it("searches descriptions too, and answers Enter with the caller's own row", async () => {
    const data = discounts();
    const picked = modalCtrl.pickOne({ data, withDescription: true });
    await shown('zq-selectable');
    await userEvent.keyboard('{Enter}ON {ArrowDown}{Enter}');
    expect(await picked).toBe(data[2]);
  });

  it('refuses a disabled row, and says "no records" only when it has none', async () => {
    const ended = outcome(modalCtrl.pickOne({ data: discounts() }));
    await expect.element(option('Service recovery')).toBeDisabled();
    await shown('zq-selectable');
    await userEvent.keyboard('{ArrowDown}{Enter}nothing like it{Enter}');
    await expect.poll(listed).toEqual([]);
    expect(textsOf('.note')).toEqual([]);
    await button('Close').click();
    expect(await ended).toEqual({ rejected: undefined });

    void outcome(modalCtrl.pickOne({ data: [] }));
    await expect.element(page.getByText('No records found')).toBeVisible();
  });

  it.each([
    [false, []],
    [true, [3]],
  ])('with defaultSelected %s starts with the ticks %j', async (defaultSelected, ticked) => {
    const picked = modalCtrl.pickMany({ data: discounts(), defaultSelected });
    await button('Save').click();
    expect(ids(await picked)).toEqual(ticked);
  });

  it('insists on a choice, keeps and counts ticks through searches, and selects all that one lists', async () => {
    const data = rowsOf('Red wine', 'Beer', 'White wine', 'Gin');
    const picked = modalCtrl.pickMany({ data, showSelectAll: true, isSelectionMandatoryOnSave: true });
    await button('Save').click();
    await expect.element(page.getByRole('alertdialog')).toMatchTextContent('Please select atleast one item.');
    await button('OK').click();
    await search.fill('gin');
    await option('Gin').click();
    await userEvent.keyboard('wine');
    await expect.poll(listed).toEqual(['Red wine', 'White wine']);
    await selectAll.click();
    await expect.poll(() => textsOf('zq-selectable footer ion-button')).toContain('Save (3)');
    await search.clear();
    await expect.element(selectAll).not.toBeChecked();
    await option('Beer').click();
    await expect.element(selectAll).toBeChecked();
    await option('Beer').click();
    await expect.element(selectAll).not.toBeChecked();
    await button('Save').click();
    expect(ids(await picked)).toEqual(['0', '2', '3']);
  });

  it('draws only a screenful of 5,000 rows: at the chosen one, under a search and at the end', async () => {
    const data = manyRows();
    const picked = modalCtrl.pickOne({ data, withDescription: true });
    await expect.element(option(/^Stock item 3721/)).toBeInViewport({ ratio: 1 });
    expect(listed().length).toBeLessThan(40);

    await search.fill('item 4999');
    await expect.poll(listed).toHaveLength(1);
    await search.fill('stock');
    await expect.element(option(/^Stock item/).nth(5)).toBeInViewport();
    expect(listed().length).toBeLessThan(40);

    await shown('zq-selectable');
    await userEvent.keyboard('{Tab}{End}');
    await expect.element(option(/^Stock item 5000/)).toBeInViewport();
    await userEvent.keyboard('{Enter}');
    expect(await picked).toBe(data[4999]);
  });
});

describe('the dropdown', () => {
  it.each([
    [undefined, 'All'],
    [{ id: 1 }, 'Running'],
  ])('with %j marks "%s", and searches second texts', async (selected, marked) => {
    const items = [...rowsOf('All', 'Running'), { id: 9, value: 'Voided', data: 'with a reason' }];
    const picked = modalCtrl.openDropdown({ items, selected, showSearchBar: true }, new Event('click'));
    await shown('zq-dropdown');
    expect(textsOf('[aria-selected=true]')).toEqual([marked]);
    await userEvent.keyboard('reason{Enter}');
    expect(await picked).toBe(items[2]);
  });
});

describe('the multi-select field', () => {
  /** Its name says how many are ticked, or that a choice is needed. */
  const field = page.getByRole('button', { name: /Select/ });

  function place(inputs: Partial<MultiSelectDropdownComponent>) {
    const fixture = TestBed.createComponent(MultiSelectDropdownComponent);
    const emitted: ChoiceRow['id'][][] = [];
    for (const [name, value] of Object.entries(inputs)) fixture.componentRef.setInput(name, value);
    fixture.componentInstance.onSelected.subscribe((rows) => emitted.push(ids(rows)));
    fixture.autoDetectChanges();
    return { fixture, emitted };
  }

  it('shows ticks at once, tells its form when the list closes, and drops a chip without opening', async () => {
    const listData = ['', '7', '8'].map((key) => ({ key, name: `Area ${key}` }));
    const { emitted } = place({ listData, alias: { id: 'key', value: 'name' }, preSelected: [{ id: 7 }] });
    await field.click();
    await expect.poll(listed).toEqual(['Area 7', 'Area 8']);
    await search.fill('7');
    await selectAll.click();
    await expect.poll(() => textsOf('.chip')).toEqual(['Area 7', 'Area 8']);
    expect(emitted).toEqual([]);
    await userEvent.keyboard('{Escape}');
    await expect.poll(() => emitted).toHaveLength(1);
    await button('Remove Area 7').click();
    expect(emitted).toEqual([['7', '8'], ['8']]);
    expect(document.querySelector('ion-popover')).toBeNull();
  });

  it('says so while its list is empty, and offers what is put into that list later', async () => {
    const listData: ChoiceRow[] = [];
    const { fixture } = place({ listData, mandatory: true });
    await field.click();
    await button('OK').click();
    expect(fixture.nativeElement).toHaveClass('has-error');
    listData.push(...rowsOf('Bar'));
    await field.click();
    await option('Bar').click();
    await expect.element(fixture.nativeElement as HTMLElement).not.toHaveClass('has-error');
  });
});

describe('the drill-down', () => {
  const open = async (data: ChoiceRow[], action: string[]) => {
    const path = await modalCtrl.openSelectableModal(NavigateSelectableComponent, { data, action });
    return path.map((step) => step.value);
  };

  it('leads back from an empty level, passes a single table, and waits at a single order', async () => {
    const path = open(floors, ['Floor', 'Table', 'Order']);
    await search.fill('roo');
    await option('Roof').click();
    await expect.element(page.getByText('No Record Found!')).toBeVisible();
    await button('Roof').click();
    await expect.element(search).toHaveValue('');
    await option('Terrace').dblClick({ delay: 50 });
    await expect.poll(() => textsOf('.trail .chip')).toEqual(['Terrace', 'T21', 'Order']);
    await option('Order 1039').click();
    expect(await path).toEqual(['Terrace', 'T21', 'Order 1039']);
  });

  it.each([[['Floor']], [['Floor', 'Table']]])('closes at once on the only entry of %j', async (action) => {
    expect(await open(rowsOf('Garden'), action)).toEqual(['Garden']);
  });
});

describe('the select field', () => {
  it.each([5, 20])('marks its choice among %i rows', async (count) => {
    const fixture = TestBed.createComponent(FormSelectComponent);
    fixture.componentRef.setInput(
      'options',
      rowsOf(...Array.from({ length: count }, (_, at) => `Store ${at}`)),
    );
    fixture.componentRef.setInput('value', 3);
    fixture.autoDetectChanges();
    await button('Store 3').click();
    await expect.poll(() => textsOf('[aria-selected=true]')).toEqual(['Store 3']);
    await option('Store 4').click();
    await expect.element(button('Store 4')).toBeVisible();
  });
});
