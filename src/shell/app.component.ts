/*
 * Builds the root view and hands its fixed places to the services that fill them. The template
 * holds a page stack and two empty containers; once the view exists, the stack goes to the
 * navigator and the containers to the side menu and the alerts. Start-up runs last, so that
 * whatever it opens finds its place attached.
 */
import {
  type AfterViewInit,
  ChangeDetectionStrategy,
  Component,
  inject,
  ViewChild,
  ViewContainerRef,
} from '@angular/core';
import { IonApp } from '@ionic/angular/ion-app';
import { IonNav } from '@ionic/angular/ion-nav';
import { AppEnvironment, EnvironmentType } from '../core/app-environment.ts';
import { AppPlatform } from '../platform/app-platform.ts';
import { NoticeDockComponent } from '../ui/alert/notice-dock.component.ts';
import { CodeReader } from '../ui/keypad/code-reader.service.ts';
import { TouchHints } from '../ui/touch-hints.service.ts';
import { TypedDigits } from '../ui/typed-digits.service.ts';
import { AlertPlace } from './alerts/alert-place.ts';
import { SideMenuPlace } from './menu/side-menu-place.ts';
import { NavigatorService } from './navigator.service.ts';
import { StartUpService } from './session/start-up.service.ts';

/** The frame that stays for the life of the application: side menu, page stack, notices and build banner. */
@Component({
  selector: 'app-root',
  imports: [IonApp, IonNav, NoticeDockComponent],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: `
    <ion-app>
      <ng-container #menuPlace />
      <ion-nav #stack id="pages" [animated]="false" [swipeGesture]="false" />
      <notice-dock><ng-container #alertPlace /></notice-dock>
      @if (envEnvironment) {
        <p class="build-banner">
          <b>{{ envEnvironment }} Build</b>
          for {{ envPlatform }}
        </p>
      }
    </ion-app>
  `,
})
export class AppComponent implements AfterViewInit {
  @ViewChild('stack') private stack!: IonNav;
  /**
   * A plain reference on `ng-container` would give an ElementRef, so `read` asks for the container
   * in which views can be created.
   */
  @ViewChild('menuPlace', { read: ViewContainerRef }) private menuPlace!: ViewContainerRef;
  @ViewChild('alertPlace', { read: ViewContainerRef }) private alertContainer!: ViewContainerRef;
  private readonly alertPlace = inject(AlertPlace);
  private readonly nav = inject(NavigatorService);
  private readonly sideMenuPlace = inject(SideMenuPlace);
  private readonly startUpService = inject(StartUpService);

  /**
   * An empty string in production makes the template's condition false, which leaves the banner
   * out; elsewhere the value itself is the banner's text.
   */
  protected readonly envEnvironment =
    AppEnvironment.ENV === EnvironmentType.PRODUCTION ? '' : AppEnvironment.ENV;
  protected readonly envPlatform = AppPlatform.PLATFORM;

  /**
   * The three results are dropped: asking for a service is enough to have the injector create it.
   */
  constructor() {
    inject(CodeReader);
    inject(TouchHints);
    inject(TypedDigits);
  }

  ngAfterViewInit(): void {
    this.nav.attach(this.stack);
    this.sideMenuPlace.attach(this.menuPlace);
    this.alertPlace.attach(this.alertContainer);
    void this.startUpService.initializeApp();
  }
}
