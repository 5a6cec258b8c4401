import { table } from '../core/store.ts';

/** One move of an outlet's working date. A rollback takes the last one back. */
export interface DayClose {
  id: string;
  outlet: string;
  from: string;
  to: string;
  /** The server's time, in ms. */
  at: number;
  /** The outlets that were closed together, as the request named them. */
  named: string;
}

export const dayCloses = table<DayClose, 'id'>('dayclose', 'id', ['outlet']);
