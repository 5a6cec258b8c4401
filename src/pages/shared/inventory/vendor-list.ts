import { inject } from '@angular/core';
import { sameId, type Id } from '../../../core/records/values.ts';
import { Failures } from '../../../ui/failures.ts';
import { CommonActions, type VendorChoice } from './common-actions.ts';

/** The vendors on offer. While they could not be read, whoever needs them reads them again. Made where `inject` works. */
export class VendorList {
  private readonly actions = inject(CommonActions);
  private readonly failures = new Failures('INVENTORY');
  private rows?: VendorChoice[];

  get isKnown(): boolean {
    return !!this.rows;
  }

  /** While the page opens: without a word when it fails. */
  async prepare(): Promise<void> {
    this.rows ??= await this.actions.vendors().catch(this.failures.log);
  }

  /** Nothing after a failure, which has been told. */
  async read(): Promise<VendorChoice[] | undefined> {
    return (this.rows ??= await this.failures.attempt(() => this.actions.vendors()));
  }

  find(id: Id | undefined): VendorChoice | undefined {
    return this.rows?.find((vendor) => sameId(vendor.id, id));
  }
}
