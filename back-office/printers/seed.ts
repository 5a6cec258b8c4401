/*
 * Fills the demo's printing tables from the 'printers' section of the seed and then equips the
 * terminals with devices and print switches. Templates get their content from LAYOUTS by name. The
 * terminals have to be stored before this runs, since it goes through those that exist and saves
 * them again.
 */
import type { Seed } from '../core/seed.ts';
import { terminals } from '../devices/tables.ts';
import { LAYOUTS } from './layouts.ts';
import { printTemplates, type StoredTemplate, type VirtualDevice, virtualDevices } from './tables.ts';

interface SeedDevice {
  /** By kind of print, such as "kot": the template of every order type. */
  templates?: Record<string, string>;
  /** The terminals that have it. */
  at: string[];
}

/**
 * `layout` is a key of LAYOUTS; seeding replaces it with the layout itself, stored as jsondata.
 */
interface Section {
  places: VirtualDevice[];
  templates: (StoredTemplate & { layout: keyof typeof LAYOUTS })[];
  devices: SeedDevice[];
  /** The print switches that are on, for every order type. */
  switches: string[];
}

const ORDER_TYPES = ['dinein', 'takeaway', 'roomservice', 'delivery', 'nocharge'];
const SETTINGS = { paddingleft: 0, paddingright: 0, condensed_printing: 0, groupingon: 'ALTOGETHER' };
const DEVICE = {
  connectiontype: 'NATIVEPRINTING',
  deviceip: '127.0.0.1',
  deviceport: '8006',
  deviceunkid: '',
};

/**
 * Spreads one value over the five order types: the kind "kot" with the template '7' gives
 * dineinkottemplate, takeawaykottemplate and so on, each '7'. templatesNamedBy finds these fields
 * by their ending.
 */
const forEveryType = <Value>(field: (type: string) => string, value: Value) =>
  ORDER_TYPES.map((type) => [field(type), value] as const);

export function seed(source: Seed): void {
  const section = source.section<Section>('printers');
  if (!section) return;
  source.load(virtualDevices, section.places);
  source.load(
    printTemplates,
    section.templates.map(({ layout, settings, ...template }) => ({
      ...template,
      jsondata: LAYOUTS[layout],
      settings: { ...SETTINGS, ...settings },
    })),
    { printingcounter: '1', groupitemby: '0' },
  );

  const switches = Object.fromEntries(
    section.switches.flatMap((name) => forEveryType((type) => `${name}_${type}`, true)),
  );
  for (const terminal of terminals.all()) {
    // `at` and `templates` are taken out so that they are not stored with the device. Later
    // spreads win, so a device's own fields replace those of DEVICE.
    const devices = section.devices
      .filter(({ at }) => at.includes(terminal.terminalunkid))
      .map(({ at, templates = {}, ...device }) => ({
        ...DEVICE,
        ...device,
        ...Object.fromEntries(
          Object.entries(templates).flatMap(([kind, id]) =>
            forEveryType((type) => `${type}${kind}template`, id),
          ),
        ),
      }));
    // Seeded devices go before the terminal's own, while its own print settings override the
    // switches.
    terminals.save({
      ...terminal,
      devicelist: [...devices, ...terminal.devicelist],
      printSettings: { ...switches, ...terminal.printSettings },
    });
  }
}
