import { dateTimeText } from '../../core/dates/date-forms.ts';
import type { OrderRecord } from '../../order/engine/order-record.ts';
import { readOrder } from '../../order/engine/read-order.ts';

/** The order of a test print: inclusive and exclusive taxes, a modifier, a weighed and a hidden line, a charge. */
export function testPrintSample(currencyunkid: string): OrderRecord {
  const time = dateTimeText(new Date());
  const part = { void: 0, time };
  const tax = (tax_name: string, tax_rate: number, taxableAmount: number, taxTotal: number, more = {}) => ({
    ...part,
    ...{ taxunkid: tax_name, tax_name, tax_rate, tax_type: '1', taxableAmount, taxTotal, isexempt: 0 },
    ...more,
  });
  const sold = (product_name: string, alternate_name_print: string, quantity: number) => ({
    ...part,
    ...{
      product_name,
      alternate_name_print,
      alternate_name: product_name,
      quantity,
      devideBy: 1,
      printon_receipt: '1',
    },
  });
  const item = (no: number, names: [string, string], quantity: number, price: number, more = {}) => ({
    ...sold(...names, quantity),
    ...{
      itemorderid: `ITMNO_${no}`,
      productunkid: no,
      price,
      baseprice: price,
      totalprice: price * quantity,
    },
    ...more,
  });

  const sample: object = {
    guestdata: {
      ...{
        guestunkid: 'test-print',
        ordertype: 'TAKEAWAY',
        type: 2,
        time,
        isvoid: 0,
        pax: 1,
        table_name: '',
      },
      ...{
        display_order_no: 'A21-84',
        receiptno: 'REC-555',
        regno1: 'RegNo1',
        regno2: 'RegNo2',
        regno3: 'RegNo3',
      },
      ...{ fname: 'Sam Guest', servername: 'Alex', servercode: '102' },
      ...{ receipt_print_counter: 0, guestcheck_print_counter: 0 },
    },
    orderdata: [
      item(1001, ['Chicken Wings', 'Wings of Chicken'], 1, 50, {
        israteinclusive: '1',
        modifier: [{ ...sold('Coca Cola', 'Coke', 1), price: 0, totalprice: 0, totalmodprice: 0 }],
      }),
      item(1002, ['Columbus Cocktail', 'Cocktail'], 3, 100, {
        baseprice: 90.9091,
        tax: [tax('A', 10, 272.7273, 27.2727)],
      }),
      item(1003, ['Cheese Sandwich', 'Sandwich'], 1, 125, { soldbyweight: '1' }),
      item(1009, ['Roasted Chicken', 'Roast Chicken'], 3, 99, {
        ...{ baseprice: 84.9057, totalprice: 297.0001, printon_receipt: '0' },
        tax: [
          tax('Service Tax', 10, 254.7171, 25.4717),
          tax('Tax 6%', 6, 280.1888, 16.8113, { apply_after_tax: 'Service Tax' }),
        ],
      }),
    ],
    extrachargedata: [
      {
        ...part,
        ...{
          chargename: 'Service Charge',
          shortcode: 'SC',
          extrachargepercent: 20,
          rate: 233.1519,
          total: 244.8095,
        },
        tax: ['CGST', 'SGST'].map((name) => tax(name, 2.5, 233.1519, 5.8288)),
      },
    ],
    paymentdata: [
      {
        ...part,
        ...{
          amount: 500,
          baldue: 0,
          currencyunkid,
          sign: 'Rs',
          exchangerate1: '1.0000',
          exchangerate2: '1.0000',
        },
        ...{
          paymentmethod: 'Cash',
          paymenttype: 'Cash',
          type: 'Cash',
          description: 'Cash||',
          shortcode: 'CASH',
        },
        ...{ displaydate: '24/03/2022', displaytime: '04:34:11 PM' },
      },
    ],
    roundoff: [{ ...part, amount: 0.1903, description: '2' }],
  };
  return readOrder(sample);
}
