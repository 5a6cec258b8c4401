import { isEmpty } from './records/values.ts';

/** What pickers and dropdowns take. */
export interface PickerEntry<Id, Value> {
  id: Id;
  value: Value;
}

export interface CheckableEntry<Id, Value, Description> extends PickerEntry<Id, Value> {
  desc?: Description;
  checked: boolean;
}

/** Sorts lists of records in place, and turns them into picker entries. */
export class ListUtil {
  /** By number. Mind the direction: "asc" puts the HIGHEST first, any other text the lowest. */
  sortData<T>(list: T[], key: keyof T, direction = 'asc'): T[] {
    const sign = direction === 'asc' ? -1 : 1;
    return list.sort((a, b) => sign * (Number(a[key]) - Number(b[key])));
  }

  /** By the values as they are; direction 1 puts the greatest first. */
  sortBy<T>(list: T[], key: keyof T, direction: 1 | -1): Promise<T[]> {
    return Promise.resolve(
      list.sort((a, b) => direction * (Number(a[key] < b[key]) - Number(a[key] > b[key]))),
    );
  }

  /** By the position of each row's value in `order`; values that aren't in it come first. */
  sortingByArray<T, K extends keyof T>(list: T[], order: readonly T[K][], key: K): T[] {
    return list.sort((a, b) => order.indexOf(a[key]) - order.indexOf(b[key]));
  }

  filterCombo<T, I extends keyof T, V extends keyof T>(
    list: readonly T[],
    idKey: I,
    valueKey: V,
  ): PickerEntry<T[I], T[V]>[] {
    return list.map((row) => ({ id: row[idKey], value: row[valueKey] }));
  }

  filterComboWithData<T, I extends keyof T, V extends keyof T>(
    list: readonly T[],
    idKey: I,
    valueKey: V,
  ): (PickerEntry<T[I], T[V]> & { row: T })[] {
    return list.map((row) => ({ id: row[idKey], value: row[valueKey], row }));
  }

  filterComboWithMutiParam<T, I extends keyof T, V extends keyof T, E extends keyof T>(
    list: readonly T[],
    idKey: I,
    valueKey: V,
    extraKeys: readonly E[],
  ): (PickerEntry<T[I], T[V]> & Pick<T, E>)[] {
    return list.map((row) => ({
      id: row[idKey],
      value: row[valueKey],
      ...(Object.fromEntries(extraKeys.map((key) => [key, row[key]])) as Pick<T, E>),
    }));
  }

  filterComboWithSelect<T, I extends keyof T, V extends keyof T>(
    list: readonly T[],
    idKey: I,
    valueKey: V,
    addSelect = false,
    selectId = '-1',
    selectText = 'Select',
  ): PickerEntry<T[I] | string, T[V] | string>[] {
    const entries = this.filterCombo(list, idKey, valueKey);
    return addSelect ? [{ id: selectId, value: selectText }, ...entries] : entries;
  }

  /** The entry whose id is identical to `checkedId` is checked and comes first. */
  filterSelectableModal<T, I extends keyof T, V extends keyof T, D extends keyof T = never>(
    list: readonly T[],
    idKey: I,
    valueKey: V,
    checkedId?: unknown,
    descKey?: D,
  ): CheckableEntry<T[I], T[V], T[D]>[] {
    return list
      .map((row) => ({
        id: row[idKey],
        value: row[valueKey],
        ...(descKey ? { desc: row[descKey] } : {}),
        checked: !isEmpty(checkedId) && row[idKey] === checkedId,
      }))
      .sort((a, b) => Number(b.checked) - Number(a.checked));
  }

  filterDescriptionCombo<T, I extends keyof T, V extends keyof T, D extends keyof T>(
    list: readonly T[],
    idKey: I,
    valueKey: V,
    descKey: D,
    checkedId?: unknown,
  ): CheckableEntry<T[I], T[V], T[D]>[] {
    return this.filterSelectableModal(list, idKey, valueKey, checkedId, descKey);
  }

  getObjValues<T>(record: Record<string, T> | readonly T[]): T[] {
    return Object.values(record);
  }

  /** With `voidKey`, only rows that hold 0 or "0" there count. */
  getSumOf<T>(list: readonly T[], key: keyof T, voidKey?: keyof T): number {
    const counted = voidKey ? list.filter((row) => row[voidKey] === 0 || row[voidKey] === '0') : list;
    return counted.reduce((sum, row) => sum + Number(row[key]), 0);
  }

  flatten<T = unknown>(list: readonly unknown[]): T[] {
    return list.flat(Infinity) as T[];
  }

  arrayToObj<V>(entries: readonly PickerEntry<string | number, V>[]): Record<string, V> {
    return Object.fromEntries(entries.map(({ id, value }) => [id, value]));
  }
}
