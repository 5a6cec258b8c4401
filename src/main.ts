import { ErrorHandler } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { addIcons } from 'ionicons';
import { appProviders } from './app.providers.ts';
import { takeStrayRejections } from './core/app-error-handler.ts';
import { recordTexts } from './core/records/record-texts.ts';
import { AppPlatform } from './platform/app-platform.ts';
import { AppComponent } from './shell/app.component.ts';
import { icons } from './theme/icons.ts';

/** Set in angular.json, so that what it guards is left out of the production build. */
declare const DEVELOPMENT_BUILD: boolean;

async function start(): Promise<void> {
  // On the web the back office's own pages share the storage, and what they remove must stay removed.
  await recordTexts.open(!AppPlatform.isWeb);
  const kit = DEVELOPMENT_BUILD && location.hash === '#/kit' && (await import('./pages/kit/kit.page.ts'));
  const app = await bootstrapApplication(kit ? kit.KitPage : AppComponent, { providers: appProviders });
  takeStrayRejections((reason) => app.injector.get(ErrorHandler).handleError(reason));
}

addIcons(icons);
start().catch((error: unknown) => console.error(error));
