import {
  ChangeDetectionStrategy,
  Component,
  DestroyRef,
  inject,
  type OnInit,
  viewChildren,
} from '@angular/core';
import type { ViewDidEnter } from '@ionic/angular';
import { IonButton } from '@ionic/angular/ion-button';
import { DateTimeUtil } from '../../core/dates/date-time-util.ts';
import { asNumberText } from '../../core/digit-scripts.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import type { LoginResult } from '../../core/records/session-records.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { TextPipe } from '../../core/texts/text.ts';
import { AuthService } from '../../services/session/auth.service.ts';
import type { LoginRequest, RecoveryEmail } from '../../services/session/session-requests.ts';
import { NavigatorService } from '../../shell/navigator.service.ts';
import { loadPage, type PageName } from '../../shell/pages.ts';
import { StartUpService } from '../../shell/session/start-up.service.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { IconDirective } from '../../ui/icon.directive.ts';
import { CodeReader } from '../../ui/keypad/code-reader.service.ts';
import { Layers } from '../../ui/modal/layers.ts';
import { lazyDialogs } from '../../ui/modal/lazy-dialogs.ts';
import { applyBrand } from '../../shell/brand.ts';
import { ToolButtonComponent } from '../../ui/tool-button.component.ts';
import * as credentials from '../shared/entry/credentials.rules.ts';
import { EntryCardComponent } from '../shared/entry/entry-card.component.ts';
import { EntryFieldComponent } from '../shared/entry/entry-field.component.ts';
import { EntryService } from '../shared/entry/entry.service.ts';
import { LoginFlow, type LoginOutcome } from '../shared/entry/login-flow.service.ts';
import {
  linkLogin,
  type LoginMode,
  MAX_WRONG_PINS,
  PIN_LENGTH,
  pinAfterKey,
} from '../shared/entry/login.rules.ts';
import { RecoveryEmailComponent } from './recovery-email.component.ts';

const MAINTENANCE_AT = Date.UTC(2024, 1, 12, 1);
const PAGES_AHEAD: PageName[] = [
  'TerminalOutletPage',
  'ShiftStartPage',
  'ExpirePasswordPage',
  'OrderscreenPage',
];
const MODES: { mode: LoginMode; name: string; icon: string }[] = [
  { mode: 'NORMAL', name: 'Sign in by name', icon: 'lock-closed-outline' },
  { mode: 'PIN', name: 'Sign in by PIN', icon: 'keypad-outline' },
  { mode: 'SWIPECARD', name: 'Sign in by card', icon: 'card-outline' },
];

const OFFLINE = 'You are not connected to Internet. Please connect to login into the system.';
const REFUSED = 'Invalid credentials, Try again';
const PIN_DISABLED = 'This is disabled by admin, Ask your administrator to enable it.';
const PIN_LOCKED =
  'You have attempted wrong PIN login too many times,This will be disabled for now, Do login with username and password to enable it.';

/** Where every session begins: by name, PIN or card, or by the key of a link. */
@Component({
  selector: 'page-login',
  imports: [
    EntryCardComponent,
    EntryFieldComponent,
    IconDirective,
    IonButton,
    RecoveryEmailComponent,
    TextPipe,
    ToolButtonComponent,
  ],
  changeDetection: ChangeDetectionStrategy.Eager,
  host: { '(document:keydown)': 'readKey($event)', '(input)': 'loadPagesAhead()' },
  templateUrl: './login.page.html',
})
export class LoginPage implements OnInit, ViewDidEnter {
  /** The key of a sign-in link, or "switchToFront". */
  id = '';

  protected readonly internetService = inject(NetworkStatusService);
  private readonly storage = inject(StorageService);
  private readonly auth = inject(AuthService);
  private readonly loginFlow = inject(LoginFlow);
  private readonly entryService = inject(EntryService);
  private readonly zqAlert = inject(AlertService);
  private readonly nav = inject(NavigatorService);
  private readonly startUpService = inject(StartUpService);
  private readonly layers = inject(Layers);
  private readonly codes = inject(CodeReader);
  private readonly fields = viewChildren(EntryFieldComponent);

  protected readonly rules = credentials;
  protected readonly pinKeys = [...'789456123C0'];
  protected readonly pinPlaces = Array.from({ length: PIN_LENGTH }, (_, index) => index);
  protected readonly downTime =
    Date.now() < MAINTENANCE_AT ? DateTimeUtil.getDownTimeDate(MAINTENANCE_AT) : '';

  protected oemLogo = '';
  protected selectedMode: LoginMode = 'NORMAL';
  protected modes = MODES;
  protected form = credentials.noCredentials();
  /** The digits typed, or what the card reader has sent so far. */
  protected pin = '';
  /** The login that waits for an answer about its recovery address. */
  protected waitingLogin?: LoginResult;
  protected switchToFront = false;

  private busy = false;
  /** What the last login has left in the form. */
  private remains = credentials.noCredentials();
  private loadingAhead?: Promise<unknown>;

  constructor() {
    this.codes.listen((code) => this.heedCode(code), inject(DestroyRef));
  }

  ngOnInit(): void {
    this.nav.work = { isUnderWay: () => !!this.pin || this.isTyped() };
    this.entryService.disableMenu();
    this.oemLogo = applyBrand(this.storage.read('companySetting'));
    // Once the server is gone, the alert that says so can't be fetched any more.
    void Promise.allSettled([lazyDialogs.alert()]);
    if (!this.internetService.pinged) void this.internetService.pingServer();
    this.offerModes();
    if (this.pinToken()) this.selectedMode = 'PIN';
    if (this.id) void this.followLink();
  }

  ionViewDidEnter(): void {
    this.fields().at(0)?.offerFocus();
  }

  protected onModeChange(mode: LoginMode): void {
    this.selectedMode = mode;
    this.clearEntries();
    setTimeout(() => this.fields().at(0)?.offerFocus());
  }

  protected addPin(key: string): void {
    this.typePin(key);
    if (this.pin.length === PIN_LENGTH) void this.loginUser();
  }

  /** A card reader is a keyboard that ends with Enter; a real one may type the PIN. */
  protected readKey(event: KeyboardEvent): void {
    const key = event.key && asNumberText(event.key);
    const covered = this.nav.active !== 'LoginPage' || this.layers.top || this.waitingLogin;
    if (!key || covered || this.busy || this.switchToFront || event.ctrlKey || event.metaKey) return;
    if (this.selectedMode === 'PIN' && /^(\d|Backspace)$/.test(key)) {
      void this.readPin(key === 'Backspace' ? '-' : key);
    } else if (this.selectedMode === 'SWIPECARD' && key.length === 1) {
      event.preventDefault();
      this.pin += key;
    } else if (this.selectedMode === 'SWIPECARD' && key === 'Enter' && this.pin.trim()) {
      event.preventDefault();
      void this.loginUser();
    }
  }

  /** A barcode reader goes on at once: somebody scans the next item, and that is no wrong PIN. */
  private async readPin(key: string): Promise<void> {
    this.typePin(key);
    if (this.codes.length > PIN_LENGTH) this.pin = '';
    const isWhole = () => this.pin.length === PIN_LENGTH;
    if (isWhole() && !(await this.codes.goesOn()) && isWhole()) void this.loginUser();
  }

  private typePin(key: string): void {
    if (this.busy) return;
    this.loadPagesAhead();
    this.pin = pinAfterKey(this.pin, key);
  }

  /** A card reader's is the card, and a hand may end its PIN with Enter. */
  private heedCode(code: string): boolean | undefined {
    if (this.nav.active !== 'LoginPage') return undefined;
    if (this.selectedMode === 'SWIPECARD') return false;
    if (this.layers.top) return undefined;
    if (this.pin.length === PIN_LENGTH && code.length <= PIN_LENGTH) return true;
    this.pin = '';
    return undefined;
  }

  protected loginUser(): Promise<void> {
    return this.run(async () => {
      if (!(await this.entryService.isOnline())) return this.tellOffline();
      if (this.selectedMode === 'NORMAL' && !this.validateLoginForm()) return 'stopped';
      const outcome = await this.loginFlow.signIn(this.request());
      if (outcome !== 'refused') return outcome;
      if (this.selectedMode === 'PIN') this.handleWrongPin();
      else this.tellAtField(REFUSED, ({ type }) => type === 'password');
      return outcome;
    });
  }

  protected answerRecoveryPrompt(answer: RecoveryEmail): Promise<void> {
    return this.run(() => this.loginFlow.answerRecoveryPrompt(answer));
  }

  protected openForgotPassword(): Promise<void> {
    return this.run(async () => {
      await this.nav.push('ForgotPasswordPage');
      return 'left';
    });
  }

  /** While the user types, so that the first page needn't wait for its code. */
  protected loadPagesAhead(): void {
    if (this.loadingAhead || !this.internetService.online) return;
    // What fails here is reported when it is opened.
    this.loadingAhead = Promise.allSettled([
      ...PAGES_AHEAD.map((name) => loadPage(name)),
      import('../../shell/landing/new-order.service.ts'),
    ]);
  }

  /** Runs one login at a time, and leaves the page ready for the next. */
  private async run(login: () => Promise<LoginOutcome>): Promise<void> {
    if (this.busy) return;
    this.busy = true;
    try {
      const outcome = await login();
      this.waitingLogin = outcome === 'askEmail' ? this.storage.read('LoginResult') : undefined;
      if (outcome === 'pinDisabled') this.lockPin(PIN_DISABLED);
      if (outcome === 'refused' || outcome === 'unanswered') this.clearEntries(this.form);
      else if (outcome !== 'stopped') this.clearEntries();
    } finally {
      this.pin = '';
      this.busy = false;
    }
  }

  /** A session that the link hasn't replaced goes on. */
  private async followLink(): Promise<void> {
    if (this.id === 'switchToFront') await this.takeOverFromBackOffice();
    else await this.run(() => this.loginByLink());
    if (this.nav.active === 'LoginPage' && this.auth.checkForSession())
      await this.startUpService.redirectUser();
  }

  private async loginByLink(): Promise<LoginOutcome> {
    if (!(await this.entryService.isOnline())) return this.tellOffline();
    const link = linkLogin(this.id);
    const outcome = link ? await this.loginFlow.signInByLink(link) : 'refused';
    if (outcome === 'refused') this.tell('Error', REFUSED);
    return outcome;
  }

  /** When it works, the root component opens the first page. */
  private async takeOverFromBackOffice(): Promise<void> {
    this.switchToFront = true;
    if (await this.entryService.isOnline()) {
      await this.auth.processSwitchToFront().catch(() => {
        this.switchToFront = false;
        if (!this.auth.checkForSession()) this.zqAlert.showNotification('Please sign in to continue.');
      });
    } else {
      this.switchToFront = false;
      this.tell('Internet', 'You are not connected to Internet.');
    }
  }

  private validateLoginForm(): boolean {
    const problem = credentials.firstProblem(this.form);
    if (!problem) return true;
    const field = this.fields().find(({ invalid }) => invalid);
    if (field) field.touched = true;
    if (problem.message) this.zqAlert.showNotification(problem.message);
    const isWhole = Object.values(this.form).every(Boolean);
    if (problem.message && isWhole) field?.focus();
    else this.tellAtField('Please enter all the details.', (one) => one === field);
    return false;
  }

  private request(): LoginRequest {
    const authtype = this.selectedMode;
    const token = authtype === 'SWIPECARD' ? this.storage.get('swipeToken') : this.pinToken();
    return { ...this.form, mode: '1', freshLogin: '0', snslogin: false, authtype, pin: this.pin, token };
  }

  private wrongPins(): number {
    return Number(this.storage.read('wrongPinAttempt')) || 0;
  }

  private pinToken(): string {
    return this.wrongPins() < MAX_WRONG_PINS ? this.storage.get('token') : '';
  }

  private handleWrongPin(): void {
    this.storage.add('wrongPinAttempt', String(this.wrongPins() + 1));
    if (this.wrongPins() < MAX_WRONG_PINS) this.tell('Error', REFUSED);
    else this.lockPin(PIN_LOCKED);
  }

  /** Until the next login by name. */
  private lockPin(reason: string): void {
    this.storage.add('wrongPinAttempt', String(MAX_WRONG_PINS));
    this.selectedMode = 'NORMAL';
    this.offerModes();
    this.tell('Warning', reason);
  }

  private offerModes(): void {
    const usable = { NORMAL: true, PIN: this.pinToken(), SWIPECARD: this.storage.read('swipeToken') };
    this.modes = MODES.filter(({ mode }) => usable[mode]);
  }

  /** Of what is kept, never the password. */
  private clearEntries(kept = credentials.noCredentials()): void {
    this.form = { ...kept, password: '' };
    this.remains = { ...this.form };
    this.pin = '';
    for (const field of this.fields()) field.touched = false;
  }

  /** A new build needn't wait for somebody who has gone away after a refusal. */
  private isTyped(): boolean {
    const { username, password, hotelcode } = this.form;
    return !!password || username !== this.remains.username || hotelcode !== this.remains.hotelcode;
  }

  private tellOffline(): LoginOutcome {
    this.tell('Internet', OFFLINE);
    return 'unanswered';
  }

  /** An error, after which the user goes on in this field. */
  private tellAtField(message: string, isMeant: (field: EntryFieldComponent) => boolean): void {
    void this.zqAlert.showAlertMessage('Error', message).then(
      () => this.fields().find(isMeant)?.focus(),
      () => undefined,
    );
  }

  private tell(title: string, message: string): void {
    void this.zqAlert.showAlertMessage(title, message);
  }
}
