/*
 * Gathers the choices for one connection method, given its form id. The cloud service's codes come
 * from the outlets in storage, while the digital receipt needs three requests, which run side by
 * side. Other methods get an empty object, so a caller can ask for any method and merge the
 * answer. If one request fails the whole call rejects, and the caller has to handle it.
 */
import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import type { ChoiceRow } from '../../core/choice-row.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { settingOf } from '../../services/peripherals/device-templates.ts';
import type { ListName } from './method-forms.ts';

export type OptionLists = Partial<Record<ListName, ChoiceRow[]>>;

type Row = Record<string, unknown>;

const choices = (rows: Row[], id: string, value: string): ChoiceRow[] =>
  rows.map((row) => ({ id: settingOf(row, id), value: settingOf(row, value) }));

/** What the forms of the cloud printing service and of the digital receipt choose from. */
@Injectable({ providedIn: 'root' })
export class MethodLists {
  private readonly API = inject(ApiService);
  private readonly storage = inject(StorageService);

  async of(formId: string): Promise<OptionLists> {
    if (formId === 'cloud_service') return { authCodes: this.printTerminals };
    if (formId !== 'digital_receipt') return {};
    // The results come in the order of the names below, so the two lists must be changed together.
    const [providers, templates, senders] = await Promise.all(
      ['smsprovider', 'smsemailtemplate', 'emailaddress'].map(
        (name) => this.API.getCombo(name, false) as Promise<object[]> as Promise<Row[]>,
      ),
    );
    // SMS and e-mail templates arrive in one list; a row of another type ends up in neither
    // choice.
    const templatesOf = (type: string) =>
      choices(
        templates.filter((row) => row['template_type'] === type),
        'templateunkid',
        'template_name',
      );
    return {
      providers: choices(providers, 'providerdetailunkid', 'providername'),
      smsTemplates: templatesOf('SMS'),
      emailTemplates: templatesOf('EMAIL'),
      senders: choices(senders, 'emailunkid', 'emailaddress'),
    };
  }

  /** The terminals that print for an outlet; the cloud-print socket knows each by its id. */
  private get printTerminals(): ChoiceRow[] {
    const outlets = (this.storage.read('APP_outlet') ?? []).map((outlet) => ({ ...outlet }));
    const all = choices(outlets, 'cloudserver_terminalunkid', 'cloudserver_terminal_name');
    // Drops outlets without a terminal and keeps the first of those that share one: ids '', A, A,
    // B leave A and B.
    return all.filter(({ id }, index) => id && all.findIndex((one) => one.id === id) === index);
  }
}
