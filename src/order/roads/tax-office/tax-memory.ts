import { inject, Injectable } from '@angular/core';
import { Common } from '../../../core/common.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { isEmpty, isOn, sameId } from '../../../core/records/values.ts';
import { fiscalPrinters } from '../../../core/device/tells-tax-office.ts';
import type { OrderRecord } from '../../engine/order-record.ts';
import { isInDoubt, isStray, learnt, type TaxRoads, type Told } from '../../engine/outside/tax-office.ts';
import { toldOf, type ToldSales, withTold } from '../../engine/outside/told-sales.ts';
import { TaxNotice } from './tax-notice.ts';

declare module '../../../core/records/stored-records.ts' {
  interface KeptRecords {
    toldSales: ToldSales;
  }
}

/** A printer's codes are nowhere else where the back office doesn't keep them: a day's sales. Each sale rewrites them all. */
const REMEMBERED = 300;
const REMEMBERED_ELSEWHERE = 200;
const ANSWERS = 8;

/** What this terminal knows the tax office to hold of each order. It outlives a reload and a logout. */
@Injectable({ providedIn: 'root' })
export class TaxMemory {
  private readonly storage = inject(StorageService);
  private readonly notice = inject(TaxNotice);
  private readonly common = new Common();

  get roads(): TaxRoads {
    const { IsEinvoicePortal, FiscalQREnabled } = this.common.getCompanysetting();
    const [printer, portal] = [fiscalPrinters().length > 0, isOn(IsEinvoicePortal)];
    const own = this.common.getFromTerminalConfig('terminalunkid');
    const hasOthers = !!this.storage
      .read('APP_terminal')
      ?.some((row) => !sameId(row.terminalunkid, own) && String(row.jsondata).includes('FISCALPRINTER'));
    return {
      ...{ printer, portal, hasOthers },
      keepsAnswers: printer ? isOn(FiscalQREnabled) : portal,
      digits: this.common.getCurDigitsAfterDecimal(),
    };
  }

  of(order: OrderRecord): Told | undefined {
    return toldOf(this.sales, order);
  }

  keep(order: OrderRecord, told: Told): void {
    const answers = told.answers.filter((answer) => !isEmpty(answer)).slice(-ANSWERS);
    const most = this.roads.keepsAnswers ? REMEMBERED_ELSEWHERE : REMEMBERED;
    this.storage.add('toldSales', withTold(this.sales, order, { ...told, answers }, most));
    if (!isInDoubt(told)) this.notice.takeBack(order);
  }

  /** Others may have told of the order since, which the back office's copy shows. */
  learn(stored: OrderRecord): void {
    const told = this.of(stored);
    const now = learnt(stored, told, this.roads);
    if (now !== told)
      this.keep(stored, { ...now, isStanding: told && (told.isStanding || isStray(told, this.roads)) });
  }

  private get sales(): ToldSales {
    return this.storage.read('toldSales') ?? [];
  }
}
