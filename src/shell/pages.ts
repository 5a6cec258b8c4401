import type { Type } from '@angular/core';

/** Every page by its class name, and the dialogs that the shell opens; each is loaded when first shown. */
const pages = {
  LoginPage: () => import('../pages/login/login.page.ts'),
  TerminalOutletPage: () => import('../pages/terminal-outlet/terminal-outlet.page.ts'),
  ShiftStartPage: () => import('../pages/shift-start/shift-start.page.ts'),
  ForgotPasswordPage: () => import('../pages/forgot-password/forgot-password.page.ts'),
  ResetPasswordPage: () => import('../pages/reset-password/reset-password.page.ts'),
  ExpirePasswordPage: () => import('../pages/expire-password/expire-password.page.ts'),
  ChangePasswordComponent: () => import('../pages/change-password/change-password.component.ts'),
  LockScreenComponent: () => import('../pages/lock-screen/lock-screen.component.ts'),
  OrderscreenPage: () => import('../pages/order-screen/order-screen.page.ts'),
  MenuPreviewComponent: () => import('../pages/menu-preview/menu-preview.component.ts'),
  OrderInformationComponent: () => import('../pages/order-information/order-information.component.ts'),
  HomePage: () => import('../pages/home/home.page.ts'),
  PrivilegeAccessPage: () => import('../pages/privilege-access/privilege-access.page.ts'),
  TermsAndConditionComponent: () => import('../pages/terms-and-condition/terms-and-condition.component.ts'),
  FeatureAnnouncementComponent: () =>
    import('../pages/feature-announcement/feature-announcement.component.ts'),
  DownloadApplicationPage: () => import('../pages/download-application/download-application.page.ts'),
  AppInfoPage: () => import('../pages/app-info/app-info.page.ts'),
  ShortcutListComponent: () => import('../ui/shortcuts/shortcut-list.component.ts'),
};

type Pages = typeof pages;
export type PageName = keyof Pages;

/** The class of a page, found in its module under the page's own name. */
type PageClass<N extends PageName> =
  Awaited<ReturnType<Pages[N]>> extends Record<N, Type<infer C>> ? C : never;

/** What a page may be given: its own public fields. */
export type PageParams<N extends PageName> = Partial<PageClass<N>>;

/** Menus and landings name pages that a build may lack; they ask here before they offer one. */
export function hasPage(name: string): name is PageName {
  return Object.hasOwn(pages, name);
}

/** One after the other, so that no tap waits behind them. What fails here is reported when it is opened. */
export async function preloadPages(): Promise<void> {
  for (const load of Object.values(pages)) await load().catch(() => undefined);
}

export async function loadPage<N extends PageName>(name: N): Promise<Type<PageClass<N>>> {
  const module = (await pages[name]()) as unknown as Record<N, Type<PageClass<N>>>;
  return module[name];
}
