import { ChangeDetectionStrategy, Component, type OnDestroy, type OnInit } from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { IconDirective } from '../../ui/icon.directive.ts';
import { Dialog } from '../../ui/modal/dialog.ts';
import type { PenaltyBand } from './hub-order.ts';
import { penaltyAt } from './hub.rules.ts';

/** What a late decline costs. The amount follows the clock while the question is open. */
@Component({
  selector: 'penalty-notice',
  imports: [IonButton, IconDirective],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog', role: 'alertdialog' },
  styles: `
    b {
      display: block;
      font-size: var(--text-l);
    }
    b + b {
      color: var(--stop);
    }
  `,
  template: `
    <header>
      <span class="badge"><app-icon name="warning-outline" aria-hidden="true" /></span>
      <h2 class="grow">Confirm Decline?</h2>
    </header>
    <div class="scroll stack" data-message>
      <p>{{ about }}</p>
      <p>You took longer than expected to reject the order.</p>
      <p>
        <b>{{ band.message.penalty_time_message }}</b>
        <b>{{ band.message.penalty_amount_message }}</b>
      </p>
      <p>
        "This extra amount will be passed on to the customers as a token of apology for rejection &amp;
        delay."
      </p>
    </div>
    <footer>
      <ion-button fill="clear" data-escape data-autofocus (click)="close()">Cancel</ion-button>
      <ion-button (click)="close(true)">Continue</ion-button>
    </footer>
  `,
})
export class PenaltyNoticeComponent extends Dialog<true> implements OnInit, OnDestroy {
  /** The order's name. */
  about = '';
  bands: PenaltyBand[] = [];
  /** In ms. */
  orderedAt = 0;

  protected band!: PenaltyBand;
  private timer?: ReturnType<typeof setInterval>;

  ngOnInit(): void {
    const refresh = () =>
      (this.band = penaltyAt(this.bands, Math.floor((Date.now() - this.orderedAt) / 1000)));
    refresh();
    this.timer = setInterval(refresh, 1000);
  }

  ngOnDestroy(): void {
    clearInterval(this.timer);
  }
}
