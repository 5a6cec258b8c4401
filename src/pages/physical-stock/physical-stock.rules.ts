import { Privilege } from '../../core/privileges.ts';

export type CountStep = 'APPROVED' | 'REJECTED' | 'PROCESSED';

/** What a count may become. Where the outlet asks for approval, only an approved one is processed. */
export function nextSteps(
  status: string,
  needsApproval: boolean,
  has: (right: Privilege) => boolean,
): CountStep[] {
  const steps: CountStep[] = [];
  if (needsApproval && has(Privilege.approveCount)) {
    if (status === 'CREATED' || status === 'REJECTED') steps.push('APPROVED');
    if (status === 'CREATED' || status === 'APPROVED') steps.push('REJECTED');
  }
  if (status === (needsApproval ? 'APPROVED' : 'CREATED') && has(Privilege.processCount))
    steps.push('PROCESSED');
  return steps;
}
