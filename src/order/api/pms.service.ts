import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { isAccepted, messageOf, Refusal } from '../../core/api/refusal.ts';
import { tunnel } from '../../core/api/request-body.ts';
import type { Reply, ServerReply } from '../../core/api/server-reply.ts';
import type { MenuStock, PaymentTypeRecord } from '../../core/records/master-data.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import {
  type Flag,
  type Id,
  type JsonText,
  type Numeric,
  parseJson,
  sameId,
} from '../../core/records/values.ts';
import { Failures } from '../../ui/failures.ts';
import { dayAndMonth, postingMethods } from './pms.rules.ts';

/** A guest's stay, as the hotel behind the back office lists it. */
export interface HotelStay {
  hcy_foliounkid?: string;
  room: string;
  guestname: string;
  masterfolio: string;
  resno: string;
  roomtype: string;
  ratetype: string;
  arrival?: string;
  departure?: string;
  remarks?: string;
  BookingComment?: string;
  adult?: Numeric;
  child?: Numeric;
  pax?: Numeric;
  guestemail?: string;
  guestmobile?: string;
}

/** The same from an outside hotel system, which sends an empty list for a value that it lacks. */
export type ExternalFolioRow = Partial<
  Record<
    | 'room'
    | 'room_id'
    | 'foliono'
    | 'guestname'
    | 'arrival'
    | 'departure'
    | 'remark'
    | 'AccountID'
    | 'BookingComment',
    Numeric | unknown[] | null
  >
>;

/** Whether a room waits to be cleared of its dishes ("DIRTY") or not ("CLEAN"). */
export interface RoomStatus {
  linkmasterunkid: string;
  order_status: string;
}

export interface HotelAccess {
  authcode?: string;
  activateContactless?: Flag | boolean;
}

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
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly failures = new Failures('PMSSERVICE');

  readonly getFormattedDateAndMonth = dayAndMonth;

  /** The hotels whose rooms this outlet serves. */
  getPostingMethods(): PaymentTypeRecord[] {
    const allowed = this.storage.read('selectedTerminal')?.outletconfig?.roomservice?.paymenttypeunkid;
    return postingMethods(Object.values(this.storage.read('APP_paymenttype') ?? {}), allowed);
  }

  getAuthCode(method: Pick<PaymentTypeRecord, 'jsondata'>): HotelAccess {
    const { authcode, activateContactless } = parseJson<HotelAccess>(method.jsondata) ?? {};
    return authcode ? { authcode, activateContactless } : {};
  }

  /** Resolves with a refusal too; that is logged, and its reason shown if wanted. */
  async fetchInhouseRoom(authcode: string, showMessage = true): Reply<HotelStay[] | undefined> {
    const reply = await this.API.doPmsReq<HotelStay[] | undefined>({ operation: 'roomlist', authcode });
    if (!staysOf(reply)) {
      if (showMessage && reply?.message) this.failures.tell('Warning', reply.message);
      this.failures.log(reply);
    }
    return reply;
  }

  /** -1 when nobody stays in the room. Rejects when the hotel gives no list. */
  async getIndexForRoom(authcode: string, roomNumber: Numeric): Promise<number> {
    const reply = await this.fetchInhouseRoom(authcode, false);
    const stays = staysOf(reply);
    if (!stays) throw new Refusal(messageOf(reply), reply);
    return stays.findIndex(({ room }) => sameId(room, roomNumber));
  }

  /** Success is `code` "200" with `status` "ok"; the stays are the first element of `data`. */
  GetExternalFolio(request: object): Reply<ExternalFolioRow[][] | undefined, { code?: Numeric }> {
    return this.API.ExternalPMS(request);
  }

  /** `linkmasterunkid` names stays, joined by ",". The reply is a bare list of `RoomStatus`. */
  fetchPropertyOrders(property: Id, linkmasterunkid: string): Promise<RoomStatus[] | ServerReply> {
    return this.API.doPost(tunnel('frontservice/loadRoomGuestStatus', { property, linkmasterunkid }));
  }

  updateRoomStatus(property: Id, linkmasterunkid: string, status: 'DIRTY' | 'CLEAN'): Reply {
    const request = { property, linkmasterunkid, status };
    return this.API.doPost(tunnel('frontservice/updateRoomGuestStatus', request));
  }

  voidCharges(authcode: string): Reply {
    return this.API.doPmsReq({ operation: 'voidcharge', authcode });
  }

  updateVoucher(authcode: string): Reply {
    return this.API.doPmsReq({ operation: 'updatevoucherno', authcode });
  }

  /** Charges a room of a hotel that the back office knows by `authcode`. */
  postCharges(authcode: string, posting: object): Promise<PostingReply> {
    const request = { operation: 'chargepost', authcode, json: JSON.stringify(posting) };
    return this.internetService.whileReachable((signal) => this.API.doPmsReq(request, signal));
  }

  /** `data` is a `PmsCommonRequest` for an outside hotel system. */
  postCommonPmsCharges(body: { data: JsonText }): Promise<PostingReply> {
    return this.internetService.whileReachable((signal) => this.API.docommonPmsReq(body, signal));
  }

  getSystemInterfaces(key_name: string, offline = 0): Reply<JsonText | undefined> {
    const request = tunnel('integration_settings/getdata', { key_name, offline, setting: 0 });
    return this.internetService.whileReachable((signal) => this.API.doPost(request, signal));
  }
}

/** Undefined unless the reply to a room list holds one. */
export function staysOf(reply: ServerReply<HotelStay[] | undefined>): HotelStay[] | undefined {
  return isAccepted(reply, 200) && Array.isArray(reply.data) ? reply.data : undefined;
}
