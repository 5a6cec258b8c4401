import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { tunnel } from '../../core/api/request-body.ts';
import type { Reply, ServerReply } from '../../core/api/server-reply.ts';
import type { MenuStock } from '../../core/records/master-data.ts';
import type { JsonText, Numeric } from '../../core/records/values.ts';

/** `statusCode` 200 means done. */
export interface PostingReply extends ServerReply {
  /** The hotel system's id stands after the first comma. */
  requestid?: string;
  foliounkid?: Numeric;
  voucher_no?: string;
  stockitem?: MenuStock[];
}

/** The way to the hotel's property-management system. A posting is sent once and never repeated. */
@Injectable({ providedIn: 'root' })
export class PmsService {
  private readonly API = inject(ApiService);

  /** Charges a room of a hotel that the back office knows by `authcode`. */
  postCharges(authcode: string, posting: object): Promise<PostingReply> {
    return this.API.doPmsReq({ operation: 'chargepost', authcode, json: JSON.stringify(posting) });
  }

  /** `data` is a `PmsCommonRequest` for an outside hotel system. */
  postCommonPmsCharges(body: { data: JsonText }): Promise<PostingReply> {
    return this.API.docommonPmsReq(body);
  }

  getSystemInterfaces(key_name: string, offline = 0): Reply<JsonText | undefined> {
    return this.API.doPost(tunnel('integration_settings/getdata', { key_name, offline, setting: 0 }));
  }
}
