import { inject, Injectable } from '@angular/core';
import type { Id } from '../../core/records/values.ts';
import type { ConsolidatedItem } from './engine/consolidation.ts';
import type { IndentRecord, IndentRow } from './engine/indent.ts';
import { InventoryClient } from './inventory-client.ts';
import { outletId, userId } from './setup.ts';

/** Indents on the back office. Injected as `indentService`. */
@Injectable({ providedIn: 'root' })
export class IndentService {
  private readonly client = inject(InventoryClient);

  getIndentList(filter: object): Promise<IndentRow[]> {
    return this.client.ask('inv_indent/list', filter);
  }

  getIndentDetail(id: Id): Promise<IndentRecord> {
    return this.client.get('inv_indent/getrecord', { id });
  }

  /** Also approves, rejects and completes, by the header's status. Gives the indent's id. */
  async saveIndentDetail(indent: IndentRecord): Promise<Id> {
    const reply = await this.client.save<{ indentunkid: Id }>('inv_indent/saveIndent', indent, 'success');
    return reply.indentunkid;
  }

  async voidIndent(ids: Id[], voidreasonunkid: Id): Promise<void> {
    const request = { indentunkid: ids.join(), voidreasonunkid, sessionuserid: userId() };
    await this.client.post('inv_indent/void_indent', request);
  }

  /** What approved indents have been granted, summed by item. */
  getItemConsolidateData(ids: Id[]): Promise<ConsolidatedItem[]> {
    return this.client.get('inv_indent/getconsolidateitems', { id: ids.join(), outletunkid: outletId() });
  }
}
