import type { PrintTemplate } from '../../src/print/engine/template.ts';
import { table } from '../core/store.ts';

export interface StoredTemplate extends PrintTemplate {
  templateunkid: string;
}

/** A place that items are sent to, such as the kitchen; each terminal says which printer stands there. */
export interface VirtualDevice {
  deviceunkid: string;
  device_name: string;
  device_type: string;
}

export const printTemplates = table<StoredTemplate, 'templateunkid'>('print_template', 'templateunkid');
export const virtualDevices = table<VirtualDevice, 'deviceunkid'>('virtual_device', 'deviceunkid');

/** By id, the templates that the devices of a list name. */
export function templatesNamedBy(devicelist: Record<string, unknown>[]): Record<string, StoredTemplate> {
  const ids = devicelist.flatMap((device) =>
    Object.entries(device).flatMap(([field, id]) => (field.endsWith('template') ? [String(id)] : [])),
  );
  const named = printTemplates.all().filter(({ templateunkid }) => ids.includes(templateunkid));
  return Object.fromEntries(named.map((template) => [template.templateunkid, template]));
}
