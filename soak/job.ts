import type { Waiter } from './waiter.ts';

/**
 * Where a job begins:
 * - "floor": the tables are in sight. It ends there too, or with `waiter.place` changed.
 * - "counter": the order screen is empty, for an order to take away. As "floor".
 * - "table": the panel of a table that has orders is open. It ends on the floor.
 * - "order": an order is on the screen. It stays there.
 * - "leaving": the same, and the job makes the screen leave it: see `waiter.leaveOrder`.
 */
export type Place = 'floor' | 'counter' | 'table' | 'order' | 'leaving';

export interface Job {
  name: string;
  at: Place;
  /** How often it is drawn, beside the others of its place. */
  weight: number;
  /** Whether it can be done now. */
  fits?: (waiter: Waiter) => boolean | Promise<boolean>;
  do: (waiter: Waiter) => Promise<void>;
}
