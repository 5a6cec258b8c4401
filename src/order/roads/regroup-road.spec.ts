import { outcome } from '../../testing/dialog-gestures.ts';
import { closeTill, fault, foliosOf, requestsTo, Till } from '../../testing/till.ts';
import type { OrderRecord } from '../engine/order-record.ts';

afterEach(closeTill);

it('merges: the absorbed order goes as a bare header and leaves the device', async () => {
  const till = await Till.open();
  const [absorbed, target] = [await till.save(await till.take()), await till.save(await till.take())];
  absorbed.guestdata.updated = -1;
  const key = absorbed.guestdata.guestunkid;
  // The browser's repeat is refused, as the orders are merged by then.
  await fault('order/save_splite_merge_transfer', 'twice');
  await till.orderOp.saveSpliteMergeTransfer(
    { [key]: absorbed, [target.guestdata.guestunkid]: till.addLine(target) },
    'MERGE',
  );

  const [sent] = await requestsTo<Record<string, object>>('order/save_splite_merge_transfer');
  expect(sent[key]).toMatchObject({ guestdata: { operation_name: 'MERGE' }, orderdata: [] });
  expect(sent[key]).not.toHaveProperty('paymentdata');
  await expect.poll(() => till.database.getAllOrders()).toMatchObject([{ orderdata: { length: 2 } }]);
});

it('opens no order that may have been merged, and has it back once it turns out that it was not', async () => {
  const till = await Till.open();
  const [absorbed, target] = [await till.save(await till.take()), await till.save(await till.take())];
  const { guestdata } = absorbed;
  const merged = {
    [guestdata.guestunkid]: { ...absorbed, guestdata: { ...guestdata, updated: -1 as const } },
  };
  const orders = { ...merged, [target.guestdata.guestunkid]: till.addLine(target) };
  await fault('order/save_splite_merge_transfer', 'lose-request', { times: 9 });
  const saving = outcome(till.orderOp.saveSpliteMergeTransfer(orders, 'MERGE'));
  await expect.poll(() => till.database.getAllOrders()).toHaveLength(1);
  till.setOnline(false);
  await expect(till.orderOp.recallOrder(guestdata)).rejects.toThrow('not on this device');
  expect(await saving).toHaveProperty('rejected');
  till.setOnline(true);
  await till.synchronise();
  await expect.poll(() => till.database.recallOrder(guestdata.guestunkid)).toHaveLength(1);
});

it('splits and merges once the line is back, though no ping has told so yet', async () => {
  const till = await Till.open();
  const { guestdata } = await till.save(await till.take());
  const { guestunkid, foliounkid = '' } = guestdata;
  till.setOnline(false);
  const order = (await till.orderOp.getOrderForSplitMerge({ guestunkid, foliounkid })) as OrderRecord;
  till.setOnline(false);
  await till.orderOp.saveSpliteMergeTransfer({ [guestunkid]: till.addLine(order) }, 'SPLIT');
  expect(await foliosOf(order)).toMatchObject([{ orderdata: { length: 2 } }]);
});
