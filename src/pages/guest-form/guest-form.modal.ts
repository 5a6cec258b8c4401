import {
  afterNextRender,
  ChangeDetectionStrategy,
  Component,
  ElementRef,
  inject,
  Injector,
  type OnInit,
} from '@angular/core';
import { IonButton } from '@ionic/angular/ion-button';
import { dateText } from '../../core/dates/date-forms.ts';
import { phoneNumber } from '../../core/phone-number.ts';
import { isOn } from '../../core/records/values.ts';
import { text, type TextKey, TextPipe } from '../../core/texts/text.ts';
import { type Country, type GuestRecord, guestRecord } from '../../services/guests/guest-record.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { DateFieldComponent } from '../../ui/fields/date-field.component.ts';
import { FormFieldComponent } from '../../ui/fields/form-field.component.ts';
import { FormPickComponent } from '../../ui/fields/form-pick.component.ts';
import { DialogHeaderComponent } from '../../ui/modal/dialog-header.component.ts';
import { Dialog, unlessDismissed } from '../../ui/modal/dialog.ts';
import { ModalService } from '../../ui/modal/modal.service.ts';
import { type CheckedField, complaintOf, dayOrNull, isWrong } from './guest-form.rules.ts';

export type GuestFormResult = { action: 'SAVE'; data: GuestRecord } | { action: 'CANCEL'; data?: undefined };

/** The entry of both pickers that takes the choice away. */
const NONE = 'Select';
const SALUTATIONS = ['Mr', 'Mrs', 'Ms', 'Miss', 'Dr', 'Prof', 'Other'];
const PROBLEMS: Record<CheckedField, TextKey> = {
  name: 'guestdatabase.lbl_name_needed',
  email: 'guestdatabase.lbl_email_needed',
  mobile: 'front_common.lbl_mobilevalidation',
  phone: 'front_common.lbl_phonevalidation',
};

/** Edits one guest and hands the record back; the opener sends it. Opened with `openDefaultModal`. */
@Component({
  selector: 'guest-form',
  imports: [
    DateFieldComponent,
    DialogHeaderComponent,
    FormFieldComponent,
    FormPickComponent,
    IonButton,
    TextPipe,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { class: 'dialog' },
  templateUrl: './guest-form.modal.html',
  styleUrl: './guest-form.modal.css',
})
export class GuestFormModal extends Dialog<GuestFormResult> implements OnInit {
  guestFormData = guestRecord();
  countryData: Country[] = [];

  protected guest = this.guestFormData;
  protected isNew = true;
  protected readonly today = dateText(new Date());
  /** No field is marked before the first try to save. */
  private tried = false;

  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly injector = inject(Injector);

  ngOnInit(): void {
    const { birthdate, anniversary, isNew } = this.guestFormData;
    this.guest = {
      ...this.guestFormData,
      birthdate: dayOrNull(birthdate),
      anniversary: dayOrNull(anniversary),
    };
    this.isNew = isOn(isNew);
  }

  private get stored(): GuestRecord | undefined {
    return this.isNew ? undefined : this.guestFormData;
  }

  /** What a guest never had may go on missing. */
  protected isNeeded(field: CheckedField): boolean {
    return this.isNew || !!this.guestFormData[field];
  }

  protected problem(field: CheckedField): string {
    return this.tried && isWrong(this.guest, field, this.stored) ? text(PROBLEMS[field]) : '';
  }

  protected openSaluationSelectable(): Promise<void> {
    return this.pick('saluation', 'guestdatabase.lbl_select_salutation', SALUTATIONS);
  }

  protected openCountrySelectable(): Promise<void> {
    const names = this.countryData.map((row) => row.country_name);
    return this.pick('country', 'guestdatabase.lbl_select_country', names);
  }

  protected save(): void {
    this.tried = true;
    this.guest.name = this.guest.name.trim();
    for (const field of ['mobile', 'phone'] as const)
      if (this.guest[field] !== this.stored?.[field]) this.guest[field] = phoneNumber(this.guest[field]);
    const complaint = complaintOf(this.guest, this.stored);
    if (!complaint) return this.close({ action: 'SAVE', data: this.guest });
    this.zqAlert.showNotification(
      complaint === 'marked' ? 'Please fill up all the highlighted field.' : text(PROBLEMS[complaint]),
    );
    const focusFirstWrong = () => this.element.querySelector<HTMLElement>('[aria-invalid=true]')?.focus();
    afterNextRender(focusFirstWrong, { injector: this.injector });
  }

  private async pick(field: 'saluation' | 'country', title: TextKey, names: string[]): Promise<void> {
    const data = [NONE, ...names]
      .filter((name) => name !== this.guest[field])
      .map((id) => ({ id, value: id }));
    const picked = await unlessDismissed(this.modalCtrl.pickOne({ title: text(title), data }));
    if (picked) this.guest[field] = picked.value === NONE ? '' : picked.value;
  }
}
