import { bootstrapApplication } from '@angular/platform-browser';
import { addIcons } from 'ionicons';
import { appProviders } from './app.providers.ts';
import { AppComponent } from './shell/app.component.ts';
import { icons } from './theme/icons.ts';

/** Set in angular.json, so that what it guards is left out of the production build. */
declare const DEVELOPMENT_BUILD: boolean;

async function start(): Promise<void> {
  const kit = DEVELOPMENT_BUILD && location.hash === '#/kit' && (await import('./pages/kit/kit.page.ts'));
  await bootstrapApplication(kit ? kit.KitPage : AppComponent, { providers: appProviders });
}

addIcons(icons);
start().catch((error: unknown) => console.error(error));
