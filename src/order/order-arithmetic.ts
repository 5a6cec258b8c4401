import { OrderParams } from './engine/order-params.ts';
import { OrderTotalsCalculator } from './engine/order-totals.ts';
import { PaymentFactory } from './engine/payment-factory.ts';
import { storedMaster } from './stored-master.ts';

// The engine's classes over the record store. They keep no state, so all roads share them.
export const orderTotals = new OrderTotalsCalculator(storedMaster);
export const orderParams = new OrderParams(storedMaster);
export const paymentFactory = new PaymentFactory(storedMaster);
