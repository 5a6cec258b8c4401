import { earthSharp } from 'ionicons/icons';
import { AppEnvironment } from '../core/app-environment.ts';
import type { CompanySettings } from '../core/records/session-records.ts';
import { isEmpty } from '../core/records/values.ts';

const OWN_LOGO = 'logo.svg';

/** Names the window after the company's brand and gives its logo; none before a device's first login. */
export function applyBrand(company: CompanySettings | undefined): string {
  if (!company || isEmpty(company.nonoem)) return '';
  const { oemproductname: product, logowithtext } = company;
  const isPartner = Number(company.nonoem) === 0;
  if (product) document.title = product;
  document.querySelector('link[rel=icon]')?.setAttribute('href', isPartner ? earthSharp : OWN_LOGO);
  if (!isPartner) return OWN_LOGO;
  return logowithtext ? `${AppEnvironment.urls.imageBucket.replace(/\/$/, '')}/oemlogos/${logowithtext}` : '';
}
