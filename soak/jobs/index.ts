import type { Job } from '../job.ts';
import { invoices } from './invoices.ts';
import { lines } from './lines.ts';
import { orders } from './orders.ts';
import { outages } from './outages.ts';
import { outside } from './outside.ts';
import { paidOrders } from './paid-orders.ts';
import { payments } from './payments.ts';
import { regrouping } from './regrouping.ts';
import { rooms } from './rooms.ts';
import { shifts } from './shifts.ts';

/** All that a waiter may do, a file for each subject. */
export const JOBS: readonly Job[] = [
  ...orders,
  ...lines,
  ...paidOrders,
  ...payments,
  ...regrouping,
  ...shifts,
  ...outside,
  ...outages,
  ...rooms,
  ...invoices,
];
