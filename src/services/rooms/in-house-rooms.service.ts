import { inject, Injectable } from '@angular/core';
import { messageOf, Refusal } from '../../core/api/refusal.ts';
import { RequestError } from '../../core/api/server-reply.ts';
import type { PaymentTypeRecord } from '../../core/records/master-data.ts';
import { sameId } from '../../core/records/values.ts';
import { PmsService, staysOf } from '../../order/api/pms.service.ts';
import { isExternalPosting } from '../../order/engine/settlement/tenders.ts';
import { authOf, PmsCode, postingConfigOf } from '../../order/roads/hotel/posting-forms.ts';
import { byGuestName, type InHouseRoomRow, roomOfFolio, roomOfStay } from './rooms.rules.ts';

export type PostingMethod = Pick<PaymentTypeRecord, 'paymenttype' | 'jsondata'>;

const notFetched = (reply?: unknown, reason = '') =>
  new Refusal(reason || 'Error While Fetching Rooms.', reply);

/** Who stays at the hotel behind a posting method, whichever system keeps it. */
@Injectable({ providedIn: 'root' })
export class InHouseRooms {
  private readonly pms = inject(PmsService);

  /** By guest name. Shows nothing: every failure is a `Refusal` with a reason. */
  async load(method: PostingMethod): Promise<InHouseRoomRow[]> {
    try {
      const isOutside = isExternalPosting(method);
      return (await (isOutside ? this.ofOutsideSystem(method) : this.ofOwnHotel(method))).sort(byGuestName);
    } catch (error) {
      throw error instanceof RequestError ? notFetched(error) : error;
    }
  }

  private async ofOwnHotel(method: PostingMethod): Promise<InHouseRoomRow[]> {
    const reply = await this.pms.fetchInhouseRoom(this.pms.getAuthCode(method).authcode ?? '', false);
    const stays = staysOf(reply);
    if (!stays) throw notFetched(reply, messageOf(reply));
    return stays.map((stay) => roomOfStay(stay));
  }

  private async ofOutsideSystem(method: PostingMethod): Promise<InHouseRoomRow[]> {
    const { pms_code, Parameters_values } = postingConfigOf(method);
    if (!pms_code) throw notFetched();
    const auth = authOf(Parameters_values ?? {});
    const reply = await this.pms.GetExternalFolio({ operation: 'getfoliolist', pms_code, auth, room: '' });
    if (!sameId(reply?.code, 200) || reply.status !== 'ok') throw notFetched(reply, messageOf(reply));
    const folios = reply.data?.[0];
    const byRoom = sameId(pms_code, PmsCode.Guestline);
    return Array.isArray(folios) ? folios.map((folio) => roomOfFolio(folio, byRoom)) : [];
  }
}
