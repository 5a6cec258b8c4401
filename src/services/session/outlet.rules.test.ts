import { isPeripheralMode } from '../../core/device/peripheral-mode.ts';
import type { OutletRow } from '../../core/records/outlet-records.ts';
import { activeOrderTypes, receiptTypes, terminalsOfMode } from './outlet.rules.ts';

describe('outlet rules', () => {
  it.each([
    [{ paxlist: '1', courselist: '1' }, 0],
    [{ paxlist: '1', courselist: '0' }, 1],
    [{ paxlist: '', courselist: null }, 2],
    [{ paxlist: 0, courselist: 1 }, 3],
    [{ paxlist: '2', courselist: '0' }, 0],
    [{ courselist: '0' }, 0],
    [undefined, 0],
  ])('lay out the lines of %o as %i', (dinein, layout) => {
    expect(receiptTypes({ dinein, takeaway: dinein })).toMatchObject({
      DineinReceipt: layout,
      TakeawayReceipt: 2,
    });
  });

  it('offer an order type that has a block and isn’t switched off', () => {
    const config = {
      dinein: {},
      takeaway: { isactivated: null },
      delivery: { isactivated: 1 },
      nocharge: { isactivated: '0' },
    };
    expect(activeOrderTypes(config)).toEqual({
      dinein: true,
      takeaway: true,
      delivery: true,
      nocharge: false,
      roomservice: false,
    });
  });

  it.each([
    ['1', '1', '0', true, 'device'],
    ['1', '0', '1', false, 'counter'],
    ['1', '', '1', true, 'counter device'],
    [0, '1', '0', false, 'counter device'],
  ])(
    'outlet-wise %o, outlet %o, company %o: peripheral %s, with %s',
    (outletWise, own, company, peripheral, names) => {
      const outlet = { outlet_peripheral_enable: own } as OutletRow;
      const terminals = [
        { terminalunkid: '1', terminal_name: 'counter', isNew: '0' },
        { terminalunkid: '2', terminal_name: 'device', isNew: 1 },
      ];
      expect(isPeripheralMode(outlet, company, outletWise)).toBe(peripheral);
      expect(
        terminalsOfMode(terminals, outlet, outletWise)
          .map((row) => row.terminal_name)
          .join(' '),
      ).toBe(names);
    },
  );
});
