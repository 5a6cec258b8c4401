import { ErrorHandler, inject, provideAppInitializer } from '@angular/core';
import { bootstrapApplication } from '@angular/platform-browser';
import { appProviders } from './app.providers.ts';
import { takeStrayRejections } from './core/app-error-handler.ts';
import { StorageService } from './core/records/storage.service.ts';
import { MenuStore } from './order/items/menu-store.ts';
import { AppPlatform } from './platform/app-platform.ts';
import { AppComponent } from './shell/app.component.ts';
import { loadPage } from './shell/pages.ts';

/** Set in angular.json, so that what it guards is left out of the production build. */
declare const DEVELOPMENT_BUILD: boolean;

/** The order screen's code and its menu arrive meanwhile. What fails of those is reported when it is needed. */
function openRecords(): Promise<void> {
  const storage = inject(StorageService);
  const opened = storage.open(AppPlatform.isWeb);
  if (storage.read('islogin')) {
    const menuStore = inject(MenuStore);
    void Promise.allSettled([menuStore.loadMenu(), menuStore.loadRateMatrix(), loadPage('OrderscreenPage')]);
  }
  return opened;
}

async function start(): Promise<void> {
  const kit = DEVELOPMENT_BUILD && location.hash === '#/kit' && (await import('./pages/kit/kit.page.ts'));
  const providers = [provideAppInitializer(openRecords), ...appProviders];
  const app = await bootstrapApplication(kit ? kit.KitPage : AppComponent, { providers });
  takeStrayRejections((reason) => app.injector.get(ErrorHandler).handleError(reason));
}

// Not from within the script's own run: a stack trace taken there makes the browser parse all of it again.
Promise.resolve()
  .then(start)
  .catch((error: unknown) => console.error(error));
