import { ChangeDetectionStrategy, Component, DestroyRef, inject } from '@angular/core';
import { IonApp } from '@ionic/angular/ion-app';
import { IonButton } from '@ionic/angular/ion-button';
import { IonContent } from '@ionic/angular/ion-content';
import { IonHeader } from '@ionic/angular/ion-header';
import { IonNav } from '@ionic/angular/ion-nav';
import type { ChoiceRow } from '../../core/choice-row.ts';
import { dateText } from '../../core/dates/date-forms.ts';
import { EventBus } from '../../core/event-bus.ts';
import { KeypadComponent } from '../../ui/keypad/keypad.component.ts';
import { unlessDismissed } from '../../ui/modal/dialog.ts';
import { MultiSelectDropdownComponent } from '../../ui/pickers/multi-select-dropdown.component.ts';
import { ProgressBarComponent } from '../../ui/progress-bar/progress-bar.component.ts';
import { ShortcutService } from '../../ui/shortcuts/shortcut.service.ts';
import { HorizontalTabsComponent } from '../../ui/tabs/horizontal-tabs.component.ts';
import { DeliveryGuestLookupComponent } from '../delivery-manager/delivery-guest-lookup.component.ts';
import { DashboardStatisticsComponent } from '../dashboard/statistics.component.ts';
import { CourseWiseListComponent } from '../order-screen/course-wise-list.component.ts';
import { PaxWiseListComponent } from '../order-screen/pax-wise-list.component.ts';
import { PrivilegeAccessPage } from '../privilege-access/privilege-access.page.ts';
import { provideKitCaptions } from './kit-captions.ts';
import { KitFieldsComponent } from './kit-fields.component.ts';
import { callers, menuGroups, rowsOf, shares, splitParts } from './kit-samples.ts';
import {
  alertTrials,
  managerTrials,
  numberTrials,
  pickerTrials,
  sizeTrials,
  type Trials,
  waitingTrials,
} from './kit-trials.ts';

/** Every piece of `src/ui` to try. In the development build it is the root component at `/#/kit`. */
@Component({
  selector: 'app-root',
  imports: [
    CourseWiseListComponent,
    DashboardStatisticsComponent,
    DeliveryGuestLookupComponent,
    HorizontalTabsComponent,
    IonApp,
    IonButton,
    IonContent,
    IonHeader,
    IonNav,
    KeypadComponent,
    KitFieldsComponent,
    MultiSelectDropdownComponent,
    PaxWiseListComponent,
    ProgressBarComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  templateUrl: './kit.page.html',
})
export class KitPage {
  protected readonly sections = Object.entries({
    Alerts: alertTrials(),
    'Notices and loaders': waitingTrials(),
    Pickers: pickerTrials(),
    Numbers: numberTrials(),
    'Manager approval, after a login': managerTrials(),
    'Sizes, with the shortcut list': sizeTrials(),
  }).map(([title, trials]) => ({ title, trials: Object.entries(trials) }));

  protected readonly menuGroups = menuGroups();
  protected readonly splitParts = splitParts();
  protected readonly shares = shares;
  protected readonly areas = rowsOf('Kitchen', 'Bar', 'Cellar', 'Cold room', 'Dry store');
  protected readonly privilegePage = PrivilegeAccessPage;
  protected tickedAreas: ChoiceRow[] = [this.areas[1]];
  protected readonly callers = callers;
  protected showsLookup = false;
  protected readonly today = dateText(new Date());
  protected showsStatistics = false;
  protected result = '';

  constructor() {
    void provideKitCaptions();
    inject(ShortcutService).init();
    inject(EventBus).subscribe(
      'electron:shortcutpress',
      (operation) => this.show(operation),
      inject(DestroyRef),
    );
  }

  protected async run(trial: Trials[string], tap: Event): Promise<void> {
    this.result = '';
    this.show(await unlessDismissed(Promise.resolve(trial(tap))));
  }

  protected show(result: unknown): void {
    this.result = JSON.stringify(result) ?? 'no result';
  }
}
