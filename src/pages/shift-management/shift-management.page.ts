/*
 * Shows the signed-in user's running shift and lets the user record or void movements, print, and
 * end the shift. The figures are not adjusted here: after a change the shift is loaded again, and
 * what that load returns decides the next step. Movements go through one sending object per
 * dialog, which can look up an unanswered attempt in the shift's list. The fiscal printer is told
 * only once a movement is known to be stored or voided. Ending the shift first delivers unsent
 * work, then loads, then closes.
 */
import { ChangeDetectionStrategy, Component, inject, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { isUnanswered } from '../../core/api/refusal.ts';
import { Common } from '../../core/common.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { CurrencyDecimalPipe, FixedDecimalPipe } from '../../core/pipes/decimal.pipes.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { type Id, isOn, type Numeric, sameId } from '../../core/records/values.ts';
import { text, TextPipe } from '../../core/texts/text.ts';
import { FiscalPrinterService } from '../../services/settlement/fiscal-printer.service.ts';
import { ShiftManagementService } from '../../services/shifts/shift-management.service.ts';
import type {
  MovementKind,
  PayInOutRecord,
  RunningShiftRecord,
  ShiftTransactionRow,
} from '../../services/shifts/shift-records.ts';
import { inBase, isMovementKind, MOVEMENT_CAPTIONS } from '../../services/shifts/shift.rules.ts';
import { FooterComponent } from '../../shell/footer/footer.component.ts';
import { HeaderComponent } from '../../shell/header/header.component.ts';
import { EndedShift } from '../../shell/session/ended-shift.service.ts';
import { UnsentWork } from '../../shell/session/unsent-work.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { Failures } from '../../ui/failures.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { NotLoadedComponent } from '../../ui/lists/not-loaded.component.ts';
import { LoaderService } from '../../ui/loader/loader.service.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import { PayInOutComponent } from '../pay-in-out/pay-in-out.component.ts';
import { ShiftEnding } from '../shared/shifts/shift-ending.service.ts';
import { ShiftFiguresComponent } from '../shared/shifts/shift-figures.component.ts';
import { movementSending } from './movement-sending.ts';

const MOVEMENTS = [
  { kind: 'PAYIN', icon: 'add-circle-outline' },
  { kind: 'PAYOUT', icon: 'remove-circle-outline' },
  { kind: 'BANK', icon: 'lock-closed-outline' },
] as const;

/** The signed-in user's own shift. All its figures are the back office's. */
@Component({
  selector: 'page-shift-management',
  imports: [
    CurrencyDecimalPipe,
    FixedDecimalPipe,
    FooterComponent,
    HeaderComponent,
    IconDirective,
    IonButton,
    IonContent,
    NotLoadedComponent,
    ShiftFiguresComponent,
    TextPipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './shift-management.page.html',
  styleUrl: './shift-management.page.css',
})
export class ShiftManagementPage implements OnInit {
  private readonly shiftService = inject(ShiftManagementService);
  private readonly shiftEnding = inject(ShiftEnding);
  private readonly fiscalPrinterService = inject(FiscalPrinterService);
  private readonly storage = inject(StorageService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly endedShift = inject(EndedShift);
  private readonly unsentWork = inject(UnsentWork);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly loader = inject(LoaderService);
  private readonly failures = new Failures('SHIFTMANAGEMENT');
  private readonly userid = new Common().getUserID() ?? '';

  protected readonly movements = MOVEMENTS;
  protected readonly viewShiftBal = this.shiftService.viewShiftBal;
  protected readonly canPrint = !!this.storage.read('shiftData')?.canPrintShiftReports;
  protected readonly isOn = isOn;
  protected data?: RunningShiftRecord;
  protected failed = false;

  ngOnInit(): void {
    void this.load();
  }

  /** After a failure the figures of the last load stay. */
  protected async load(): Promise<RunningShiftRecord | undefined> {
    const words = { title: 'Error', fallback: 'There is some error while fetching data.' };
    // Offline nothing is requested, and the missing result is treated as a failed load.
    const shift = this.internetService.checkOnline()
      ? await this.failures.attempt(() => this.shiftService.getShiftDetails(this.userid), words)
      : undefined;
    this.failed = !shift;
    // It may have been ended elsewhere.
    if (!shift) void this.endedShift.look();
    // The page keeps the old figures, but the caller gets only what was loaded now. endShift and
    // voidMovement rely on that to avoid acting on old data.
    this.data = shift ?? this.data;
    return shift;
  }

  /**
   * A kind that isn't one of the known movements gets an empty caption.
   */
  protected captionOf(kind: string): string {
    return isMovementKind(kind) ? text(MOVEMENT_CAPTIONS[kind]) : '';
  }

  /**
   * Zero, or an amount that isn't a number, gets no sign, so the page doesn't show a minus before
   * 0.
   */
  protected minus(amount: Numeric): string {
    return Number(amount) ? '-' : '';
  }

  protected async record(trantype: MovementKind, shift: RunningShiftRecord): Promise<void> {
    const currencies = this.storage.read('APP_currency');
    const signOf = (id: Id) => currencies?.[id]?.sign;
    // Made once for the dialog and not for each attempt, so that a repeated save goes to the same
    // sending object. The movements listed now count as known, and can't be mistaken later for the
    // one being sent.
    const sending = movementSending(this.shiftService, this.userid, signOf, shift.transactionlist);
    let wasSent = false;
    const store = async (movement: PayInOutRecord) => {
      // Typed without a connection it is dropped, unless an earlier attempt is still in doubt.
      if (!this.internetService.checkOnline()) return !wasSent;
      // Set before the request goes out, because an attempt that fails or stays unanswered may
      // still have reached the back office.
      wasSent = true;
      return this.store(sending, movement);
    };
    const data = { trantype, shiftid: shift.shiftunkid };
    await unlessDismissed(this.modalCtrl.openFittedModal(PayInOutComponent, { data, store }));
    // Runs also when the dialog was dismissed after an attempt, so a movement that was stored
    // without an answer still appears.
    if (wasSent) await this.load();
  }

  protected async voidMovement(row: ShiftTransactionRow): Promise<void> {
    const question = {
      title: 'Void Transaction',
      message: 'Are you sure you want to void the transaction?',
      primaryButton: 'Void',
      danger: true,
    };
    if (
      !(await unlessDismissed(this.zqAlert.askConfirmation(question))) ||
      !this.internetService.checkOnline()
    )
      return;
    // Whatever the answer, the list shows how the movement stands.
    await this.failures.attempt(() => this.shiftService.voidTransaction(row.shiftdetailunkid));
    // If the reload fails the list is empty, the movement isn't found, and the fiscal printer is
    // not told of a void.
    const listed = (await this.load())?.transactionlist ?? [];
    const now = listed.find(({ shiftdetailunkid }) => sameId(shiftdetailunkid, row.shiftdetailunkid));
    // The flag is read from the fresh row and not from the answer to the request. Kind and amount
    // come from the row the user chose.
    if (now && isOn(now.isvoid)) this.tellFiscalPrinter(row.trantype, this.inBase(row), true);
  }

  protected async print({ shiftunkid }: RunningShiftRecord, withDetail: boolean): Promise<void> {
    // The shift is loaded again only if callPrint reports success.
    if (await this.shiftService.callPrint(shiftunkid, withDetail, false)) await this.load();
  }

  /**
   * The order matters: unsent work is delivered before the load, so that the shift handed to the
   * closing already includes it.
   */
  protected async endShift(): Promise<void> {
    // What was paid offline is in the shift once the back office has it.
    if (!this.internetService.checkOnline() || !(await this.unsentWork.mayEndShift())) return;
    // Orders may have come up since the page was opened.
    const shift = await this.load();
    // Without a fresh shift nothing is closed, even though older figures may still be on the page.
    if (!shift) return;
    await this.endedShift.during(async () => {
      const summary = await this.shiftEnding.closeOwn(shift);
      if (summary) await this.shiftEnding.showSummary(summary, true);
    });
  }

  /**
   * Tells whether the movement is stored. A failure is reported here and comes back as false, so
   * the dialog's callback doesn't throw for it.
   */
  private async store(
    sending: ReturnType<typeof movementSending>,
    movement: PayInOutRecord,
  ): Promise<boolean> {
    try {
      // What comes back is the movement itself, whether it was stored now or found in the list as
      // already stored.
      const { trantype, baseamount } = await this.loader.during(() => sending.send(movement));
      // Stands after the await, so a failed attempt neither changes the printer's cash nor opens
      // the drawer.
      this.tellFiscalPrinter(trantype, baseamount);
      this.shiftEnding.openCashDrawer();
      return true;
    } catch (failure) {
      // An unanswered request may have been stored all the same, so the message gets an added
      // sentence. A clear refusal doesn't need it.
      const doubt = isUnanswered(failure) ? ` ${text('shiftmanagement.lbl_movement_unanswered')}` : '';
      this.failures.report(failure, {
        title: 'Error',
        fallback: `There is some error while saving data.${doubt}`,
      });
      return false;
    }
  }

  private inBase({ amount, cur_prefix, cur_suffix }: ShiftTransactionRow): number {
    // A listed movement carries no currency id, only the sign before or after the amount, so the
    // currency is looked up by that sign.
    const sign = (cur_prefix || cur_suffix).trim();
    const currency = Object.values(this.storage.read('APP_currency') ?? {}).find((one) => one.sign === sign);
    // Base currency amounts need no conversion. If no currency has the sign, the amount is passed
    // on as it stands.
    return currency && !isOn(currency.isbasecurrency) ? inBase(Number(amount), currency) : Number(amount);
  }

  /** It counts the same drawer, in the base currency, and hears of a void as of the opposite. */
  private tellFiscalPrinter(trantype: string, baseamount: Numeric, isVoid = false): void {
    // Movements of kind BANK are not passed to the printer.
    const isCash = trantype === 'PAYIN' || trantype === 'PAYOUT';
    if (!isCash || !this.fiscalPrinterService.checkFiscalConfigure()) return;
    // A void turns the direction round: a voided PAYIN is sent as cashOut, a voided PAYOUT as
    // cashIn.
    const isIn = (trantype === 'PAYIN') !== isVoid;
    this.fiscalPrinterService.moveCash(isIn ? 'cashIn' : 'cashOut', baseamount);
  }
}
