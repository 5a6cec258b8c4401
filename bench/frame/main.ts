// The application's frame with nothing in it: the same frameworks, settings, style sheet and start page.
import { ChangeDetectionStrategy, Component, provideZoneChangeDetection } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { IonApp } from '@ionic/angular/ion-app';
import { IonNav } from '@ionic/angular/ion-nav';
import { provideIonicAngular } from '@ionic/angular/provide';

/**
 * Nothing is pushed onto the nav, and the text in `#frame` needs no data: it appears as soon as
 * Angular has rendered the component.
 */
@Component({
  selector: 'app-root',
  imports: [IonApp, IonNav],
  changeDetection: ChangeDetectionStrategy.Eager,
  template: '<ion-app><ion-nav /><p id="frame">Ready</p></ion-app>',
})
class FrameComponent {}

// Not awaited, so the start of the frame doesn't wait for the worker to be registered.
void navigator.serviceWorker.register('cache-worker.js');
void bootstrapApplication(FrameComponent, {
  providers: [
    provideZoneChangeDetection({ eventCoalescing: true }),
    provideIonicAngular({ mode: 'md', animated: false, scrollAssist: false, rippleEffect: false }),
  ],
});
