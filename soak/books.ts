import type { BackOffice } from '../e2e/back-office.ts';
import { Kitchen } from './kitchen.ts';
import { Ledger, type StoredFolio } from './ledger.ts';
import { Drawers } from './drawers.ts';
import { Invoices } from './invoices.ts';
import { Night } from './night.ts';
import { Numbers } from './numbers.ts';
import { Outsiders } from './outsiders.ts';
import { Payments } from './payments.ts';
import { Receipts } from './receipts.ts';
import { Rooms } from './rooms.ts';
import { Screens } from './screens.ts';
import { Stock } from './stock.ts';
import type { Waiter } from './waiter.ts';

/** The state after a round, with all terminals alive and nothing left to send. */
export interface Round {
  folios: StoredFolio[];
  office: BackOffice;
  waiters: Waiter[];
}

/** What the jobs have noted, or what others forget, and what must agree with it. */
export interface Book {
  /** After every life. */
  readOn?: (office: BackOffice) => Promise<void>;
  /** Says what differs. It is asked again for a while, until nothing does. */
  compare: (round: Round) => string[] | Promise<string[]>;
}

/** One for each thing that must hold after a round. */
export class Books {
  readonly orders = new Ledger();
  readonly kitchen = new Kitchen();
  readonly numbers = new Numbers();
  readonly payments = new Payments();
  readonly receipts = new Receipts();
  readonly drawers = new Drawers();
  readonly outsiders = new Outsiders((order) => this.night.isOver(order));
  readonly rooms = new Rooms();
  readonly invoices = new Invoices();
  readonly stock = new Stock();
  readonly night = new Night(this.orders, this.payments);
  readonly screens = new Screens();
}

export const allOf = (books: Books): [string, Book][] => Object.entries<Book>({ ...books });
