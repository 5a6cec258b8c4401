import { text, type TextKey } from '../../core/texts/text.ts';
import type { FieldLook } from '../../ui/fields/form-field.component.ts';
import type { Field, LeadingProblem, Problem } from './order-information.rules.ts';

export function fieldLooks(taxNumberCaption: string | undefined): Partial<Record<Field, FieldLook>> {
  return {
    servercode: { label: text('dinein.lbl31'), maxlength: 5 },
    pax: { label: text('dinein.lbl14'), keyboard: 'numeric' },
    fname: { label: text('dinein.lbl17'), capitals: 'words' },
    email: { label: text('dinein.lbl23'), keyboard: 'email' },
    phone: { label: text('dinein.lbl26'), keyboard: 'tel' },
    mobile: { label: text('guestdatabase.lbl_mobile'), keyboard: 'tel' },
    gstin_number: {
      label: taxNumberCaption || text('guestdatabase.lbl_guest_registration'),
      capitals: 'characters',
    },
    // Not the number keyboard: many countries' codes have letters.
    zipcode: { label: 'Pin Code', capitals: 'characters' },
    city: { label: 'City', capitals: 'words' },
    address: { label: text('dinein.lbl_gaddress'), capitals: 'words', wide: true },
    remarks: { label: text('dinein.lbl27'), capitals: 'sentences', wide: true },
    expected_delivery_time: {
      label: text('dinein.lbl_expectdeleverytime'),
      keyboard: 'numeric',
      unit: text('front_common.lbl_minutes_unit'),
    },
    ref_no: { label: text('dinein.lbl_referenceno') },
  };
}

/** What stands under a field. */
export const PROBLEM_TEXTS: Record<Problem, TextKey> = {
  required: 'front_common.lbl_required',
  email: 'front_common.lbl_emailvalidation',
  paxTooLow: 'front_common.lbl_paxvalidation',
  paxTooHigh: 'front_common.lbl_paxvalidation',
  minutes: 'front_common.lbl_minutesvalidation',
  mobile: 'front_common.lbl_mobilevalidation',
  phone: 'front_common.lbl_phonevalidation',
};

const SHORT_MS = 2000;
const LONG_MS = 3500;

/** The notice of a refused save. */
export function refusalNotice(problem?: LeadingProblem): [message: string, duration: number] {
  switch (problem) {
    case 'paxTooHigh':
      return ['Please enter pax between 1 and 999.', LONG_MS];
    case 'minutes':
      return ['Maximum 1440 minutes can be entered for expected delivery time.', LONG_MS];
    case undefined:
      return ['Please fill up all the highlighted field.', SHORT_MS];
    default:
      return [text(PROBLEM_TEXTS[problem]), SHORT_MS];
  }
}
