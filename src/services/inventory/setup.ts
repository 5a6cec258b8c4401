import { Common } from '../../core/common.ts';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import type { OtherConfig } from '../../core/records/session-records.ts';
import type { Id } from '../../core/records/values.ts';
import type { Author } from './engine/defaults.ts';

const common = new Common();

export const outletId = (): Id => common.getOutletID();

export const userId = (): Id => common.getUserID() ?? '';

export const workingDay = (): string => DateTimeUtil.getWorkingDateTimeString().slice(0, 10);

/** Of which there may be documents: an outlet that has closed early writes tomorrow's, whatever this one's day. */
export function latestDay(): string {
  const tomorrow = new Date();
  tomorrow.setDate(tomorrow.getDate() + 1);
  return [workingDay(), DateTimeUtil.obj2strDate(tomorrow)].sort()[1];
}

/** Where the outlet switches approvals and price sources on. */
export const outletSettings = (): OtherConfig => common.getOutletConfig('other') ?? {};

/** For the `createDefault...` functions: this terminal, outlet and user, now. */
export const author = (): Author => ({
  origin: {
    terminalunkid: common.getFromTerminalConfig('terminalunkid') ?? '',
    outletunkid: outletId(),
    userunkid: userId(),
  },
  now: DateTimeUtil.getWorkingDateTimeString(),
});

export type TemplateKind = 'po' | 'grn' | 'gr' | 'manufac' | 'physic' | 'stock' | 'st' | 'in' | 'market';

/** The outlet's print template for a kind of document; empty when it has none. */
export const templateOf = (kind: TemplateKind): Id =>
  common.getOutletConfig('printing')?.[`${kind}_templateunkid`] ?? '';
