/*
 * Drives `DashboardService` against the demo back office, once by looking at the request bodies it
 * sends and once by planting replies and reading the figures it makes of them. Each test starts
 * from a reset back office, a manager's sign-in and a company whose dates are written d/m/Y.
 */
import { TestBed } from '@angular/core/testing';
import { ApiService } from '../../core/api/api.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { demo } from '../../testing/back-office.ts';
import { signIn } from '../../testing/sign-in.ts';
import { zeroTotals } from './dashboard-rows.ts';
import { DashboardService } from './dashboard.service.ts';

const storage = new StorageService();
const DAY = { startDate: '2024-03-01', outletunkid: '3,5' };
/**
 * The same day as `DAY`, written as d/m/Y for the reports that send their date on unconverted.
 */
const WRITTEN = { ...DAY, startDate: '01/03/2024' };
let dashboardService: DashboardService;

beforeEach(async () => {
  await demo('reset', {});
  await signIn('manager');
  storage.add('companySetting', { ...storage.read('companySetting')!, dateFormat: 'd/m/Y' });
  dashboardService = TestBed.inject(DashboardService);
});

it('asks for the calendar days of each report, in the company’s format', async () => {
  const post = vi.spyOn(TestBed.inject(ApiService), 'doPost');
  await dashboardService.getWeeklySalesReport(DAY);
  await dashboardService.getYearlyRevenue(DAY);
  await dashboardService.getTopItemsReport(WRITTEN);
  await dashboardService.getReceiptSummaryReport(WRITTEN);
  // The calls are told apart by their order alone, so the four requests above must stay one after
  // the other.
  const [week, year, items, receipts] = post.mock.calls.map(([{ data }]) => JSON.parse(data ?? '') as object);
  const common = {
    endDate: '01/03/2024',
    format: 'd/m/Y',
    outletunkid: '3,5',
    userid: '',
    searchtext: '',
    include_no_chanrge: 0,
  };
  const statistic = {
    ...common,
    terminalunkid: '',
    year: 2024,
    month: 'March',
    source: 'VeltraWEB_Dashboard',
  };
  expect(week).toEqual({ ...statistic, startDate: '24/02/2024', timeperiod: 'WEEKLY', templateunkid: '' });
  // No `templateunkid` here: the service sets it to undefined, and JSON leaves such a key out.
  expect(year).toEqual({ ...statistic, startDate: '01/03/2024', timeperiod: 'MONTHLY' });
  expect(items).toEqual({
    ...common,
    startDate: '01/03/2024',
    variable: 8,
    range: 2,
    rangein: 5,
    templateunkid: '',
  });
  // Ten fields of the request itself and 24 captions.
  expect(Object.keys(receipts)).toHaveLength(34);
});

it('takes payments and voids from their own rows, and marks the figures of a report that failed', async () => {
  const answered = async (fault: object) => {
    await demo('faults', { path: 'report/dailyflash', times: 1, kind: 'reply', ...fault });
    return dashboardService.getSalesSummaryReport(WRITTEN);
  };
  const summary = { Total_Payment: '7', Total_Void_order: '1' };
  // The rows 10.5 and 2.25 add up to 12.7500. An empty text or list keeps the summary's 7, while a
  // missing `payment` gives 0.
  for (const [rows, Total_Payment, Total_Void_order] of [
    [{ payment: [{ Total: '10.5' }, { Total: 2.25 }], voidordercount: [{ Cnt: '3' }] }, '12.7500', '3'],
    [{ payment: '', voidordercount: '' }, '7', '1'],
    [{ payment: [] }, '7', '1'],
    [{}, '0', '1'],
  ] as const) {
    const result = await answered({ reply: { status: 'success', report_data: { summary, ...rows } } });
    expect(result).toEqual({ salessummry: { Total_Payment, Total_Void_order }, categorysummary: [] });
  }
  const failed = { salessummry: zeroTotals(), categorysummary: [], failed: true };
  // The capital S is enough for a refusal, even with a summary in the reply.
  expect(await answered({ reply: { status: 'Success', report_data: { summary } } })).toEqual(failed);
  expect(await answered({ reply: 'no session' })).toEqual({ ...failed, reason: 'Session Expired' });
  await expect(answered({ kind: 'http', status: 500 })).rejects.toEqual(failed);
});
