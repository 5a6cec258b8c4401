import { table } from '../core/store.ts';

export interface Driver {
  driverid: string;
  drivername: string;
  mobile: string;
}

/** How far one of the outlet's own orders has come. Without a row it is being prepared. */
export interface Delivery {
  foliounkid: string;
  status: 'Confirmed' | 'Prepared' | 'Dispatched' | 'Completed';
  actual_delivery_time?: string;
}

export const drivers = table<Driver, 'driverid'>('driver', 'driverid');
export const deliveries = table<Delivery, 'foliounkid'>('delivery', 'foliounkid');
