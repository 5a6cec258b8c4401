import { Injectable } from '@angular/core';

/** The marketplaces' orders. There is no hub until `app.providers.ts` names the real one. */
@Injectable({
  providedIn: 'root',
  useFactory: (): OnlineOrderHubService => ({
    available: false,
    _getOutletDeliveryStatus: () => Promise.reject(new Error('This terminal takes no online orders.')),
  }),
})
export abstract class OnlineOrderHubService {
  abstract readonly available: boolean;
  /** On which marketplaces the outlet is open. */
  abstract _getOutletDeliveryStatus(): Promise<{ resultValue: unknown }>;
}
