/*
 * Takes credentials, a sign-in link or an answered email question as far as the next page, and
 * says with a LoginOutcome where it ended. Both sign-ins go through judge, resultOf, the terms
 * where they are due, and processAfterLogin; a string from resultOf ends the way early. A granted
 * login then gets its language labels and passes through handOver to the shift page or the outlet
 * choice. Storage is the shared state: a login that waits for a recovery address is kept there as
 * 'LoginResult' until answerRecoveryPrompt picks it up.
 */
import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../../core/api/api.service.ts';
import { accepted, Refusal } from '../../../core/api/refusal.ts';
import { DatabaseService } from '../../../core/database/database.service.ts';
import { DeviceService } from '../../../core/device/device.service.ts';
import type { LoginReply, LoginResult } from '../../../core/records/session-records.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { isNonZero, isOn } from '../../../core/records/values.ts';
import { privilegeLists } from '../../../core/user-rights.ts';
import { AuthService } from '../../../services/session/auth.service.ts';
import type { LoginRequest, RecoveryEmail } from '../../../services/session/session-requests.ts';
import { NavigatorService } from '../../../shell/navigator.service.ts';
import { loadPage } from '../../../shell/pages.ts';
import { AlertService } from '../../../ui/alert/alert.service.ts';
import { unlessDismissed } from '../../../ui/modal/dialog.ts';
import { ModalService } from '../../../ui/modal/modal.service.ts';
import { applyBrand } from '../../../shell/brand.ts';
import { EntryService } from './entry.service.ts';
import * as rules from './login.rules.ts';

/**
 * How a login has ended for the login page. "unanswered": the credentials were never judged.
 * "stopped": they were good, and the user knows why it went no further. "left": another page has taken over.
 */
export type LoginOutcome = 'refused' | 'unanswered' | 'stopped' | 'pinDisabled' | 'askEmail' | 'left';

/**
 * "as const" keeps this a pair, which the message parameter of attempt demands; a plain string
 * array would not fit.
 */
const WENT_WRONG = ['Error', 'Something is wrong'] as const;
const NO_SHIFT = "You don't have permission to start your Shift, Ask your manager to Start your Shift!";

/** The way from the credentials to the shift page or the outlet choice. */
@Injectable({ providedIn: 'root' })
export class LoginFlow {
  private readonly API = inject(ApiService);
  private readonly auth = inject(AuthService);
  private readonly storage = inject(StorageService);
  private readonly databaseService = inject(DatabaseService);
  private readonly deviceService = inject(DeviceService);
  private readonly entryService = inject(EntryService);
  private readonly zqAlert = inject(AlertService);
  private readonly modalCtrl = inject(ModalService);
  private readonly nav = inject(NavigatorService);

  /** By name, PIN or card. */
  async signIn(request: LoginRequest): Promise<LoginOutcome> {
    const reply = await this.judge(request);
    // Covers a call that failed and a forced update alike. Neither says anything about the
    // password, so it must not become 'refused'.
    if (!reply) return 'unanswered';
    if (reply.acid) {
      this.storage.addRaw('acid', reply.acid);
      // Not awaited: the login goes on meanwhile, and a failure here is only logged.
      this.deviceService.getDeviceInfo().catch(this.log);
    }
    const login = await this.resultOf(reply);
    // resultOf gives either the record or an outcome; outcomes are strings, so the type tells them
    // apart.
    if (typeof login === 'string') return login;
    if (rules.needsTerms(login, false) && !(await this.acceptTerms(login))) return 'stopped';
    return this.processAfterLogin(login);
  }

  async signInByLink({ request, singleSignOn, supportUser }: rules.LinkLogin): Promise<LoginOutcome> {
    const reply = await this.judge(request);
    if (!reply) return 'unanswered';
    // Any page on the web can hold such a link: a bad key must not end the session that is there.
    if (!rules.isAccepted(reply)) return 'refused';
    // Emptied only once the reply is accepted, and before 'acid' is added, or the new value would
    // go with the old ones.
    this.storage.empty();
    if (reply.acid) this.storage.addRaw('acid', reply.acid);
    const login = await this.resultOf(reply);
    if (typeof login === 'string') return login;

    this.databaseService.truncateConfiguration().catch(this.log);
    // The name from a support link wins over the one in the login. Only a missing name falls back,
    // an empty one does not.
    this.storage.addAll({ snslogin: singleSignOn, snsusername: supportUser ?? login.snsusername });
    // A single sign-on never sees the terms. A hand-over asks for them even where the flag is null
    // or empty, hence the true below.
    if (!singleSignOn) {
      this.storage.add('fromWebLogin', true);
      if (rules.needsTerms(login, true) && !(await this.acceptTerms(login))) return 'stopped';
    }
    return this.processAfterLogin(login);
  }

  /** Goes on with the login that waits for this answer. */
  async answerRecoveryPrompt(answer: RecoveryEmail): Promise<LoginOutcome> {
    // Without a waiting login there is nothing to go on with, and the address is not sent.
    const login = this.storage.get('LoginResult');
    if (!login) return 'stopped';
    const outcome = await this.entryService.attempt(async () => {
      const reply = await this.auth.emailSave(answer);
      accepted(reply);
      return this.handOver(login);
    });
    // Everything but 'left' returns to the question: a failed save, a failed hand-over, and also a
    // 'stopped' from the shift step.
    return outcome === 'left' ? outcome : 'askEmail';
  }

  /** Rejects when the lists don't come. */
  async openTerminalOutlet(login: LoginResult): Promise<void> {
    const lists = await this.auth.getUsersOutlets(login.userunkid, login.sysdefined);
    // A refusal must not pass for a user without outlets.
    if (lists.outlet === undefined) throw new Refusal('The outlets were refused');
    // "interface" is a reserved word and can't name a variable, so it is renamed here and put back
    // below. The lists come after the login's own fields and replace those of the same name.
    const { outlet, terminal, alloutlet, interface: interfaces } = lists;
    await this.nav.push('TerminalOutletPage', {
      login_data: { ...login, outlet, terminal, alloutlet, interface: interfaces },
    });
  }

  /** Behind a forced update every call is refused, and a right password would pass for a wrong one. */
  private judge(request: LoginRequest): Promise<LoginReply | undefined> {
    // A forced update gives undefined without an error, so attempt shows no message for it; a call
    // that throws gets WENT_WRONG.
    return this.entryService.attempt(
      async () => ((await this.API.isUpdateForced()) ? undefined : this.auth.doLogin(request)),
      WENT_WRONG,
    );
  }

  /** The user's record, or how the login has ended without one. */
  private async resultOf(reply: LoginReply): Promise<LoginResult | LoginOutcome> {
    // The order counts: a refusal ends here, and a user who must reset the password is sent to
    // that page before any privileges are requested.
    if (!rules.isAccepted(reply)) return 'refused';
    if (isOn(reply.forcereset)) {
      const user = { username: reply.user_name ?? '', userunkid: reply.userunkid ?? -1 };
      await this.nav.push('ExpirePasswordPage', user);
      return 'left';
    }
    // Throwing inside attempt lets a reply without data end like a failed call: the user sees
    // WENT_WRONG and no record comes out.
    const login = await this.entryService.attempt(async () => {
      const { data } = await this.auth.getPrivilege();
      if (!data) throw new Refusal('The privileges were refused');
      return data;
    }, WENT_WRONG);
    // issaved comes from the login reply, not from the privileges. When the reply lacks it, the 0
    // makes lacksRecoveryEmail true, so the user is asked for an address.
    return login ? { ...login, issaved: reply.issaved ?? 0 } : 'stopped';
  }

  /**
   * Only a truthy answer from the dialog counts as consent; closing it without one ends the login
   * as 'stopped'.
   */
  private async acceptTerms(login: LoginResult): Promise<boolean> {
    const { companyname, companycode: companyunkid, name: username, userunkid } = login;
    const terms = this.modalCtrl.openLargeModal(
      loadPage('TermsAndConditionComponent'),
      { companyname, companyunkid, username, userunkid },
      'modal-fullscreen',
    );
    return !!(await unlessDismissed(terms));
  }

  /**
   * Only the granted way runs inside attempt, whose undefined becomes 'stopped' because the user
   * has been told already. 'pinDisabled' goes back without a message, so the caller has to give
   * one. A failure to open the back office rejects to the caller.
   */
  private async processAfterLogin(login: LoginResult): Promise<LoginOutcome> {
    switch (rules.accessOf(login, privilegesOf(login))) {
      case 'granted':
        return (await this.entryService.attempt(() => this.loadLanguageAndGoOn(login))) ?? 'stopped';
      case 'noShift':
        void this.zqAlert.showAlertMessage('Login', NO_SHIFT);
        return 'stopped';
      case 'pinDisabled':
        return 'pinDisabled';
      case 'backOfficeOnly':
        await this.openBackOffice(login);
        return 'left';
    }
  }

  /**
   * The labels go into the record before the ways part, so a login kept in storage still has them
   * when handOver gets it later. On that way the language is loaded here, since the question comes
   * before handOver has run.
   */
  private async loadLanguageAndGoOn(login: LoginResult): Promise<LoginOutcome> {
    login.langdata = await this.auth.getLanguageLabels(login.companycode, login.userunkid, login.language);
    if (!rules.lacksRecoveryEmail(login)) return this.handOver(login);
    this.auth.loadLanguage(login.langdata);
    this.storage.add('LoginResult', login);
    return 'askEmail';
  }

  /**
   * The details are saved before applyBrand, which reads 'companySetting' from storage. Nothing is
   * caught here: both callers run it inside attempt.
   */
  private async handOver(login: LoginResult): Promise<LoginOutcome> {
    this.auth.saveDetailsInStorage(login);
    applyBrand(this.storage.read('companySetting'));
    if (isNonZero(login.operationbyshift)) return this.forwardShift(login);
    await this.openTerminalOutlet(login);
    return 'left';
  }

  /**
   * With shiftdetails [] the shift is new: the currency list becomes its details and
   * ShiftStartPage opens. With one entry it is running, and a login whose login_with names a
   * module goes straight to the outlets.
   */
  private async forwardShift(login: LoginResult): Promise<LoginOutcome> {
    const shiftdata = rules.shiftOf(login.shiftdata, privilegesOf(login));
    if (shiftdata.isNewShift) {
      shiftdata.shiftdetails = await this.entryService.attempt(async () => {
        const { data } = await this.auth.getCurrencyList();
        if (!Array.isArray(data)) throw new Refusal('The currencies were refused');
        return data;
      }, ['Shift', 'Some error occured.']);
      // The inner attempt has shown its own message, so this only stops. An empty currency list is
      // still a list and passes.
      if (!shiftdata.shiftdetails) return 'stopped';
    }
    this.storage.add('shiftData', shiftdata);
    const login_data = { ...login, shiftdata };
    if (!shiftdata.isNewShift && login.login_with?.module) await this.openTerminalOutlet(login_data);
    else await this.nav.push('ShiftStartPage', { login_data });
    return 'left';
  }

  /** As this user, whoever was the last on the device. */
  private openBackOffice({ encUsn, encPass, companycode, companyname }: LoginResult): Promise<void> {
    // companyid stands last, so the code of this login replaces a stored one.
    const companySetting = { companyname, ...this.storage.read('companySetting'), companyid: companycode };
    this.storage.addAll({ encUsn, encPass, companySetting });
    return this.auth.openWebVeltra('BACKOFFICE');
  }

  /**
   * An arrow function in a field, so that it can be handed to catch by itself and keep its "this".
   */
  private readonly log = (error: unknown): void => this.databaseService.logIt('ERROR', error, 'LOGIN');
}

function privilegesOf(login: LoginResult): string[] {
  return privilegeLists(login.privilege).privileges;
}
