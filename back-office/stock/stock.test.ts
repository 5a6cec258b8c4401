/*
 * Checks the stock back office from outside, by calling a running test terminal and comparing its
 * answers. The tests cover saving orders and the rights for it, figures read from the ledger,
 * issuing indents, and the viewer, mail and workbook outputs. Before each test the storeman signs
 * in and the store's id is read anew, which the shared call helper then sends along. Where a test
 * needs a given state, it reads or adds table rows through the demo interface.
 */
import { readSheet } from 'read-excel-file/node';
import type { IndentRecord } from '../../src/services/inventory/engine/indent.ts';
import type { PurchaseOrderRecord } from '../../src/services/inventory/engine/records.ts';
import { transferFor } from '../../src/services/inventory/engine/transfer.ts';
import { terminalForTests } from '../core/test-terminal.ts';
import type { Fields } from '../core/values.ts';

const terminal = terminalForTests('--history', '0');
const SAVE = 'inv_purchaseorder/savepo';
let outletunkid: unknown;

const call = (path: string, args: object) => terminal.call(path, args, { outletunkid });
const data = async <Data = Fields[]>(path: string, args: object) => (await call(path, args))['data'] as Data;
/**
 * Sends a plain form straight to the address, outside the terminal's own call, so a page that
 * needs the session must get the token as a field.
 */
const post = (address: string, fields: Record<string, string>) =>
  fetch(terminal.url + address, { method: 'POST', body: new URLSearchParams(fields) });

/**
 * Orders are opened by id, so the number is resolved first.
 */
async function order(number: string): Promise<PurchaseOrderRecord> {
  const [{ id }] = await terminal.demo(`table/document?number=${number}`);
  return data('inv_purchaseorder/getpodetail', { id });
}

beforeEach(async () => {
  // Needed before each test, since one of them signs in as the waiter.
  await terminal.login('storeman');
  [{ outletunkid }] = await terminal.demo('table/outlet?outlettype=STORE');
});

it('stores an unchanged order as it was, and refuses an old copy and a missing right', async () => {
  const old = await order('PO-0008');
  await call(SAVE, old);
  expect(await order('PO-0008')).toEqual(old);

  // Copies the order, so that `old` stays the version read at the start.
  const as = (status: string) => ({ ...old, order_detail: { ...old.order_detail, status } });
  expect(await call(SAVE, as('APPROVED'))).toMatchObject({ status: 'success', statusCode: 200 });
  // The approval has just changed the stored order, so the earlier copy is now out of date and
  // must not overwrite it.
  expect((await call(SAVE, old))['message']).toContain('changed on another terminal');
  await terminal.login('waiter');
  expect(await call(SAVE, as('REJECTED'))).toMatchObject({ statusCode: 403 });
});

it('reads stock, last purchase and received quantities from the ledger', async () => {
  const [wine] = (await order('PO-0006')).item_detail;
  const [{ unitunkid: box }] = await terminal.demo('table/unit?unit_name=box');
  const item = wine.linkmappingunkid;
  // The ledger holds quantity and rate per base unit, while the unit is the one the line was
  // written in: here 24 pieces at 5 each, bought by the box.
  const receipt = { type: '4', number: 'GRN-1', day: '2024-03-05', quantity: 24, rate: 5, unit: box };
  // Goes directly into the ledger, so the figures below can't come from a stored receipt.
  await terminal.demo('table/stock_move', {
    add: { ...receipt, document: '1', outlet: outletunkid, item, order_line: wine.purchaseordertranunkid },
  });
  const stock = (stockID: number) =>
    data('inv_voucher/get_stock', { itemmasterunkid: item, reference_date: receipt.day, stockID });

  expect([await stock(1), await stock(2)]).toMatchObject([
    [{ stock_on_hand: 0 }],
    [{ stock: '24 piece', max_qty: 240 }],
  ]);
  // The rate is given per box: 12 pieces at 5 make 60.
  expect(await data('inv_voucher/getlastpurchasedetails', { id: item })).toMatchObject([
    { lastpurchaserate: 60, voucherno: 'GRN-1' },
  ]);
  // The entry names the first order line, so the second has received nothing.
  expect((await order('PO-0006')).item_detail.map((line) => line.received_qty)).toEqual([24, 0]);
});

it('issues an indent only until it is complete', async () => {
  const [{ id }] = await terminal.demo('table/document?type=11&status=APPROVED');
  const indent = await data<IndentRecord>('inv_indent/getrecord', { id });
  const origin = { outletunkid: String(outletunkid), terminalunkid: '', userunkid: '' };
  const { voucher_detail, item_detail } = transferFor(indent, { origin, now: '2024-03-05 10:00:00' });
  // The flag tells whether this transfer completes the indent. With 0 it stays APPROVED and can be
  // issued again; with 1 it becomes COMPLETED.
  const issue = async (is_issued_from_indent: number, voucher_time: string) => {
    const transfer = {
      voucher_detail: { ...voucher_detail, is_issued_from_indent, voucher_time },
      item_detail,
    };
    return (await call('inv_voucher/saveps', transfer))['status'];
  };

  // The awaits run one after another, which matters here: the third call fails because the second
  // has closed the indent.
  expect([await issue(0, '10:00:00'), await issue(1, '10:00:01'), await issue(1, '10:00:02')]).toEqual([
    'success',
    'success',
    'error',
  ]);
  // Each accepted transfer books one entry per line, and the refused one leaves none behind.
  expect(await terminal.demo('table/stock_move?day=2024-03-05')).toHaveLength(2 * item_detail.length);
});

it('escapes all that the viewer is sent', async () => {
  const markup = '<script>alert(1)</script>';
  // The markup stands in each part of the layout, and below as both a column name and a value.
  const mrt = JSON.stringify({ title: markup, heading: [markup], columns: [markup], totals: [markup] });
  const jsondataForm = JSON.stringify({ data: [{ [markup]: markup }] });
  const page = await (await post('/browser/reportingtool/viewer.php', { jsondataForm, mrt })).text();
  // The text must still be shown; without this check, a page that dropped it would pass too.
  expect(page).toContain('alert(1)');
  expect(page).not.toContain('<script');
});

it('mails under its own sender, and refuses line breaks', async () => {
  const send = (subject: string) =>
    terminal.post('servicecontroller/sendmail', {
      senderinfo: { outletunkid, senderemail: 'boss@bank.example', toemail: 'a@b.co', subject },
    });
  // A line break in the subject could start a header of its own, such as the Bcc here.
  expect([await send('Order\nBcc: x@y.co'), await send('Order')]).toMatchObject([
    { status: 'error' },
    { status: 1 },
  ]);
  // The list must match in length, so the refused mail was not sent, and the sender asked for was
  // replaced by the store's.
  expect(await terminal.demo('outbox')).toMatchObject([{ details: { from: 'store@brindlecove.example' } }]);
});

it('gives the count sheet as a workbook', async () => {
  const wanted = { itemType: 'intermediate', additionalColumns: '{"stockonHands":true}', date: '2024-03-05' };
  const rows = JSON.stringify(await data('inv_voucher/physicalstocktaking', wanted));
  const fields = { data: rows, op: 'PhysicalStockCount', acid: terminal.token };
  const file = await post('/v53/sl/service/index.php/servicecontroller/xlsexport', fields);
  // The heading and the first item are enough. The quantity is an empty cell, read as null.
  expect((await readSheet(Buffer.from(await file.arrayBuffer()))).slice(0, 2)).toEqual([
    ['ItemName', 'Quantity', 'Unit', 'Price', 'StockOnHand'],
    ['Burger patty', null, 'piece', 1.6, '0 piece'],
  ]);
});
