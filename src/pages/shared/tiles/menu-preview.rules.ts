import type { MenuItemLayout } from '../../../core/records/menu-records.ts';
import { isNonZero, type JsonText, parseJson } from '../../../core/records/values.ts';
import type { MenuDisplaySetting } from '../../../order/roads/outlet-setup.ts';
import { DEFAULT_COLUMNS, type TileDisplay } from './tiles.rules.ts';

export interface DisplayConfig extends TileDisplay {
  /** The item code field takes the focus, not the search field. */
  activeItemCodeScane: boolean;
}

export interface SavedMenuPreview {
  action: 'MenuPreview';
  data: MenuItemLayout | undefined;
  columns: number;
  /** 0 for as many as a name needs. */
  textLines: number;
  activeItemCodeScane: boolean;
}

/** Closed without saving, the dialog still tells how its item code box stood. */
export type MenuPreviewResult = SavedMenuPreview | { action: 'closeModal'; data: boolean };

/** The display setting in a terminal's device list; the defaults where that can't be read. */
export function displayConfigOf(deviceList: JsonText | null | undefined): DisplayConfig {
  const devices = parseJson<({ displaySetting?: MenuDisplaySetting } | null)[]>(deviceList);
  const setting = Array.isArray(devices)
    ? devices.find((device) => device?.displaySetting)?.displaySetting
    : undefined;
  return {
    column: Number(setting?.column) || DEFAULT_COLUMNS,
    noOfLines: Number(setting?.noOfLines) || 0,
    activeItemCodeScane: isNonZero(setting?.activeItemCodeScane),
  };
}

/** The display setting that the dialog asks for; undefined when that is the one in force. */
export function changedDisplay(current: DisplayConfig, saved: SavedMenuPreview): DisplayConfig | undefined {
  const { columns: column, activeItemCodeScane } = saved;
  const noOfLines = 2 * saved.textLines;
  const same =
    column === current.column &&
    noOfLines === current.noOfLines &&
    activeItemCodeScane === current.activeItemCodeScane;
  return same ? undefined : { column, noOfLines, activeItemCodeScane };
}
