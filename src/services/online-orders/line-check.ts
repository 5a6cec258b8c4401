import { Refusal } from '../../core/api/refusal.ts';
import type { NetworkStatusService } from '../../core/network/network-status.service.ts';

const message = 'Please check your internet connection and try again!';

/** Online orders live in the back office alone: without a network their calls are refused at once. */
export function refuseOffline(internetService: NetworkStatusService): void {
  if (!internetService.isInternetConnected())
    throw new Refusal(message, { status: 'warning', message, code: 200 });
}
