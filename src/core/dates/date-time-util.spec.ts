import type { TerminalConfig } from '../records/session-records.ts';
import { StorageService } from '../records/storage.service.ts';
import { DateFormatService } from './date-format.service.ts';
import { DateTimeUtil } from './date-time-util.ts';

describe('dates on the device', () => {
  const storage = new StorageService();
  const formatDate = new DateFormatService();
  afterEach(() => vi.useRealTimers());

  it('follow the stored working date and the company’s formats', () => {
    vi.setSystemTime(new Date(2024, 2, 6, 9, 4, 3, 7));
    const general = { activatedayclose: '1', workingtrandate: '1', workingdate: '2024-03-04 00:00:00' };
    storage.add('selectedTerminal', { outletconfig: { general } } as TerminalConfig);
    storage.add('companySetting', {
      companyid: '1',
      companyname: '',
      dateFormat: 'd-M-y',
      timeFormat: 'h:i:s A',
    });

    expect(DateTimeUtil.getWorkingDateTimeString()).toBe('2024-03-04 09:04:03');
    expect(formatDate.getDayBit()).toBe(2);
    expect(DateTimeUtil.getOutletTime()).toEqual({ now: new Date(2024, 2, 4, 9, 4, 3), isLate: true });
    expect(formatDate.getDateTimeInMilliSec()).toBe('2024-03-04T09:04:03.07');
    expect(formatDate.MySQL2Formatted('2024-03-04 10:20:30')).toBe('04-Mar-24');
    expect(formatDate.MySQL2FormattedTime('2024-03-04 10:20:30')).toBe('10:20:30 AM');
    expect(formatDate.date('soon')).toBe('');
  });

  it('are read only in the fixed forms', () => {
    expect(() => DateTimeUtil.str2objDate('2024-3-5')).toThrow('Invalid date string');
    expect(() => DateTimeUtil.str2objDateTime('2024-03-05T18:30:00')).toThrow('Invalid date time string');
    expect(DateTimeUtil.repalceDateInString('2024-03-05 18:30:00', new Date(2024, 3, 7))).toBe(
      '2024-04-07 18:30:00',
    );

    expect(() => DateTimeUtil.str2objDateTime('2024-03-06 18:30')).toThrow();
    expect(DateTimeUtil.str2objDateTime('2024-03-05 18:30:00')).toEqual(new Date(2024, 2, 5, 18, 30));
  });

  it('announce a down time with its zone', () => {
    expect(DateTimeUtil.getDownTimeDate(new Date(2024, 2, 5, 0, 7).getTime())).toMatch(
      /^5 Mar 2024 at 00:07 AM \(\w.+\)$/,
    );
  });
});
