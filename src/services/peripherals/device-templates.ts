import type { PeripheralDevice } from '../../core/records/master-data.ts';

/** What a printer has a template for, once for each order type. */
export type TemplateUse = 'kot' | 'checker' | 'label' | 'receipt' | 'guestcheck';

export const TEMPLATE_ORDER_TYPES = [
  { key: 'dinein', label: 'Dine In' },
  { key: 'takeaway', label: 'Take Away' },
  { key: 'roomservice', label: 'Room Service' },
  { key: 'delivery', label: 'Delivery' },
  { key: 'nocharge', label: 'No Charge' },
] as const;

const USES: Partial<Record<string, TemplateUse[]>> = {
  KOTPRINTER: ['kot'],
  CAPTAINPRINTER: ['kot'],
  CHECKERSPRINTER: ['checker'],
  LABELPRINTER: ['label'],
  RECEIPTPRINTER: ['receipt', 'guestcheck'],
};

export const templateUses = (kind: string): TemplateUse[] => USES[kind] ?? [];

/** The device's five fields, in the order of `TEMPLATE_ORDER_TYPES`. */
export const templateFields = (use: TemplateUse): string[] =>
  TEMPLATE_ORDER_TYPES.map(({ key }) => `${key}${use}template`);

/** A device's setting as text; empty when it has none. */
export function settingOf(device: Partial<PeripheralDevice> | undefined, field: string): string {
  const value = device?.[field];
  return typeof value === 'string' || typeof value === 'number' ? String(value) : '';
}

export const allTemplateSame = (device: PeripheralDevice): boolean =>
  templateUses(device.devicetype).every(
    (use) => new Set(templateFields(use).map((field) => settingOf(device, field))).size === 1,
  );

/** Every template that the devices name, each once. */
export function templateIds(devices: readonly PeripheralDevice[]): string[] {
  const named = devices.flatMap((device) =>
    Object.keys(device).flatMap((field) => (field.includes('template') ? settingOf(device, field) : [])),
  );
  return [...new Set(named.filter((id) => /^\d+$/.test(id)))];
}
