import { table } from '../core/store.ts';

/** One card sale at the gateway. */
export interface CardSale {
  id: string;
  foliounkid: string;
  /** Of the pending payment line. */
  hash_code: string;
  amount: number;
  sign: string;
  gateway: string;
  /** Where the verdict goes, and what it echoes. */
  socketId: string;
  settleOrderWithPrint: boolean;
  state: 'open' | 'paid' | 'failed' | 'refunded';
}

/** A command that the fiscal printer has taken. */
export interface FiscalEntry {
  id: string;
  time: string;
  command: Record<string, unknown>;
}

/** A sale as the tax office holds it, whoever has told it of that. */
export interface TaxSale {
  id: string;
  by: 'printer' | 'portal';
  receiptno: string;
  amount: number;
  /** A printer's sale is voided by its control code. */
  code?: string;
  /** An invoice is cancelled by its order. */
  foliounkid?: string;
  voided: boolean;
}

export const cardSales = table<CardSale, 'id'>('card_sale', 'id', ['state', 'foliounkid']);
export const fiscalJournal = table<FiscalEntry, 'id'>('fiscal_journal', 'id');
export const taxSales = table<TaxSale, 'id'>('tax_sale', 'id', ['code', 'foliounkid']);
