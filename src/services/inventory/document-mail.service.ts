import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { accepted, isUnanswered, Refusal } from '../../core/api/refusal.ts';
import { isOn, type Id } from '../../core/records/values.ts';
import { text } from '../../core/texts/text.ts';
import { InventoryClient } from './inventory-client.ts';
import type { VoucherPrintReply } from './inventory-print.service.ts';
import { outletId } from './setup.ts';

export interface MailInfo {
  fromEmail: string;
  toEmail: string;
  ccEmail: string;
  subject: string;
}

/** How the outlet mails a kind of document. */
export interface MailSettings {
  templateid: Id;
  mailInfo: MailInfo;
}

export interface MailedDocument {
  emailFor: 'PurchaseOrder' | 'Indent';
  voucherunkid: Id;
  templateunkid: Id;
  templateid: Id;
}

export interface MailData extends VoucherPrintReply {
  senderinfo?: { messagebody?: string };
}

interface SettingsReply {
  fromEmailAddress?: string;
  subject?: string;
  templateid: Id;
}

const INDENT_NOTIFICATION = '15';
const CONTENT_TYPE = '<meta http-equiv="Content-Type" content="text/html; charset=utf-8"></meta>';
const ROADS = {
  PurchaseOrder: {
    url: 'inv_purchaseorder/print_data',
    key: 'purchaseorderunkid',
    name: 'Purchase Order Email',
  },
  Indent: { url: 'inv_indent/print_data', key: 'indentunkid', name: 'Indent Notification Email' },
};

/** Purchase orders and indents by e-mail. The back office draws the attachment and sends the mail. */
@Injectable({ providedIn: 'root' })
export class DocumentMailService {
  private readonly api = inject(ApiService);
  private readonly client = inject(InventoryClient);

  async getMailInfo(vendorunkid: Id): Promise<MailSettings> {
    const reply = await this.client.get<SettingsReply & { toMailAddress?: string; ccEmail?: string }>(
      'email/getMailInfoForPO',
      { outletunkid: outletId(), vendorunkid },
      'success',
    );
    return settingsOf(reply, reply.toMailAddress, reply.ccEmail);
  }

  async getMailInfoforIN(notificationunkid = INDENT_NOTIFICATION): Promise<MailSettings> {
    const reply = await this.client.get<
      SettingsReply & { Toemailaddress: { email: string }[] | ''; ccEmail: { ccemailaddress: string }[] | '' }
    >('email/getMailInfoForIN', { outletunkid: outletId(), notificationunkid }, 'success');
    const to = (reply.Toemailaddress || []).map((row) => row.email);
    const cc = (reply.ccEmail || []).map((row) => row.ccemailaddress);
    return settingsOf(reply, to.join(', '), cc.join(', '));
  }

  /** The document as the recipient will see it, and what `sendMail` needs. */
  async generateHTML(document: MailedDocument): Promise<{ html: string; data: MailData }> {
    const { url, key, name } = ROADS[document.emailFor];
    const { voucherunkid, templateunkid, templateid } = document;
    const request = { [key]: voucherunkid, templateunkid, outletunkid: outletId(), templateid };
    const data = await this.client.post<MailData['data'], MailData>(url, request);
    const drawn = await this.api.doGetHtmlData<unknown, { response?: string }>({
      reportData: JSON.stringify(data.data.data),
      mrtData: data.mrt,
      mrtName: '',
      reportName: name,
    });
    const { response } = accepted(drawn, 'Success');
    if (!response || !data.senderinfo) throw new Refusal('', drawn);
    return { html: response.replace(CONTENT_TYPE, ' '), data };
  }

  async sendMail(
    { data, mrt, senderinfo }: MailData,
    mail: MailInfo & Pick<MailedDocument, 'emailFor'> & { messagebody: string },
  ): Promise<void> {
    this.client.requireNetwork();
    const {
      fromEmail: senderemail,
      toEmail: toemail,
      ccEmail: ccemail,
      subject,
      messagebody,
      emailFor,
    } = mail;
    const reply = await this.api
      .doMail({
        data: data.data,
        mrt,
        senderinfo: { ...senderinfo, senderemail, toemail, ccemail, subject, messagebody, emailFor },
      })
      .catch((failure: unknown) => {
        throw isUnanswered(failure) ? new Refusal(text('email.lbl_send_unanswered'), failure) : failure;
      });
    if (!isOn(reply.status)) throw new Refusal(text('email.lbl_mailerror'), reply);
  }
}

function settingsOf(
  { templateid, fromEmailAddress, subject }: SettingsReply,
  to?: string,
  cc?: string,
): MailSettings {
  const mailInfo = {
    fromEmail: fromEmailAddress ?? '',
    toEmail: to ?? '',
    ccEmail: cc ?? '',
    subject: subject ?? '',
  };
  return { templateid, mailInfo };
}
