import { inject, Injectable } from '@angular/core';
import { ApiService } from '../api/api.service.ts';
import { Refusal } from '../api/refusal.ts';
import type { TerminalRow, UsersOutlets } from '../records/session-records.ts';
import { StorageService } from '../records/storage.service.ts';
import { parseJson, sameId } from '../records/values.ts';

/** The terminal's devices, and the order screen's layout. */
export function entriesOf({ jsondata }: Partial<TerminalRow>): object[] {
  const entries = parseJson<(object | null)[]>(jsondata);
  return Array.isArray(entries) ? entries.filter((entry) => entry !== null) : [];
}

/**
 * This terminal's row. The back office takes the lists in it only as a whole, so whoever changes one entry begins with
 * the row as it is there: since the sign-in, another terminal or tab may have changed the others.
 */
@Injectable({ providedIn: 'root' })
export class OwnTerminal {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);

  async read(): Promise<TerminalRow> {
    const { userunkid, sysdefined: systemdefined } = this.storage.read('userSetting') ?? {};
    const own = this.storage.read('selectedTerminal')?.terminalunkid;
    const lists = await this.API.doGet<unknown, Partial<UsersOutlets>>({
      url: 'frontservice/getTerminalandOutlets',
      data: { userunkid, systemdefined },
    });
    const row = lists?.terminal?.find(({ terminalunkid }) => sameId(terminalunkid, own));
    if (!row) throw new Refusal('', lists);
    return row;
  }
}
