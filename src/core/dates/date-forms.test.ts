import * as forms from './date-forms.ts';

const MONDAY = new Date(2024, 2, 4, 13, 5, 9);

describe('date forms', () => {
  it.each([
    ['d/m/Y', 0, 'dd/MM/yyyy', '04/03/2024'],
    ['d-M-y', 7, 'dd-MMM-yy', '04-Mar-24'],
    ['M/d/Y', 10, 'MMM/dd/yyyy', 'Mar/04/2024'],
    ['Y/m/d', 16, 'yyyy/MM/dd', '2024/03/04'],
    ['y-M-d', 23, 'yy-MMM-dd', '24-Mar-04'],
    ['d.m.Y', -1, 'dd/MM/yyyy', '04/03/2024'],
  ])('knows the format %s', (code, position, pattern, text) => {
    expect(forms.DATE_FORMAT_CODES.indexOf(code)).toBe(position);
    expect(forms.datePattern(code)).toBe(pattern);
    expect([forms.companyDateText(MONDAY, code), forms.patternText(MONDAY, pattern)]).toEqual([text, text]);
  });

  it.each([
    ['h:i:s A', 0, '12:05:09 AM'],
    ['h:i:s A', 12, '12:05:09 PM'],
    ['h:i:s A', 13, '1:05:09 PM'],
    ['H:i:s', 7, '07:05:09'],
    ['H:i', 7, ''],
  ])('writes %s at %i o’clock', (code, hour, text) => {
    expect(forms.companyTimeText(new Date(2024, 2, 4, hour, 5, 9), code)).toBe(text);
  });

  it.each([
    [{ activatedayclose: '1', workingtrandate: 1, workingdate: '2024-02-29' }, '2024-02-29 13:05:09'],
    [
      { activatedayclose: '1', workingtrandate: '1', workingdate: '2024-02-29 00:00:00' },
      '2024-02-29 13:05:09',
    ],
    [{ activatedayclose: '1', workingtrandate: '0', workingdate: '2024-02-29' }, '2024-03-04 13:05:09'],
    [{ activatedayclose: '0', workingtrandate: '1', workingdate: '2024-02-29' }, '2024-03-04 13:05:09'],
    [undefined, '2024-03-04 13:05:09'],
  ])('finds the working date of %o', (general, expected) => {
    expect(forms.dateTimeText(forms.workingDateTime(general, MONDAY))).toBe(expected);
  });

  it('reads a bare date as local midnight', () => {
    expect(forms.readDate('2024-03-04')).toEqual(new Date(2024, 2, 4));
    expect(forms.readDate('2024/03/04 13:05:09')).toEqual(MONDAY);
  });

  it('shows an instant in a named zone or at an offset, and in the device’s otherwise', () => {
    const instant = new Date('2024-03-04T20:00:00Z');
    for (const zone of ['Asia/Kolkata', '+05:30']) {
      expect(forms.dateTimeText(forms.asSeenIn(zone, instant))).toBe('2024-03-05 01:30:00');
    }
    expect(forms.asSeenIn('no zone', instant)).toEqual(instant);
  });
});
