import { inject, Injectable } from '@angular/core';
import type { IonNav } from '@ionic/angular';
import { TapGuard } from '../ui/modal/tap-guard.ts';
import { isPage, loadPage, type PageName, type PageParams } from './pages.ts';

/** What the page on the screen knows about work on it that nobody has saved. */
export interface PageWork {
  /** Also asked while nobody touches the screen, so it must change nothing there. */
  isUnderWay(): boolean;
  /** Asks the user, and is true when the work may go. Left out where the device keeps the work. */
  giveUp?(): Promise<boolean>;
}

/** For one start of this tab. */
const NEXT_PAGE = 'next-page';

/** The stack of pages. Parameters become the page's public fields before `ngOnInit`. Injected as `nav`. */
@Injectable({ providedIn: 'root' })
export class NavigatorService {
  /** Set by a page that can hold unsaved work, for as long as it stands. */
  work?: PageWork;

  private readonly tapGuard = inject(TapGuard);
  private stack!: IonNav;
  private names: PageName[] = [];
  private hasParams = false;
  /** The next root, while its script loads. */
  private coming?: { name: PageName };
  /** How many roots have been asked for. */
  private roots = 0;

  attach(stack: IonNav): void {
    this.stack = stack;
  }

  /** The page on top, or the one that is about to take its place. */
  get active(): PageName | undefined {
    return this.coming?.name ?? this.names.at(-1);
  }

  canGoBack(): boolean {
    return this.names.length > 1;
  }

  /** Asks the page. False when the user stays, because its work would be lost. */
  async mayLeave(): Promise<boolean> {
    leaveField();
    const { work } = this;
    return !work?.giveUp || !work.isUnderWay() || work.giveUp();
  }

  /** For everything that leads away from a page without being part of it. False when the user stays. */
  async leaveTo<N extends PageName>(name: N, params?: PageParams<N>): Promise<boolean> {
    if (!(await this.mayLeave())) return false;
    await this.setRoot(name, params);
    return true;
  }

  /** Replaces the whole stack unasked, always with a new instance of the page. The one asked for last stays. */
  async setRoot<N extends PageName>(name: N, params?: PageParams<N>): Promise<void> {
    const coming = (this.coming = { name });
    this.roots++;
    let page;
    try {
      page = await loadPage(name);
      if (this.coming !== coming) return;
      this.names = [name];
      this.hasParams = !!params;
      this.work = undefined;
    } finally {
      if (this.coming === coming) this.coming = undefined;
    }
    await this.turn((stack) => stack.setRoot(page, params));
  }

  /** Nothing opens over a root that was asked for while the page's script loaded, such as the login at a session's end. */
  async push<N extends PageName>(name: N, params?: PageParams<N>): Promise<void> {
    const { roots } = this;
    const page = await loadPage(name);
    if (roots !== this.roots) return;
    this.names.push(name);
    await this.turn((stack) => stack.push(page, params));
  }

  async pop(): Promise<void> {
    if (!this.canGoBack()) return;
    this.names.pop();
    await this.turn((stack) => stack.pop());
  }

  /** Otherwise a double tap on a table would also choose the dish that comes to lie there. */
  private async turn(change: (stack: IonNav) => Promise<unknown>): Promise<void> {
    this.tapGuard.coverLastTap();
    await change(this.stack);
  }

  /** Before a reload that the user hasn't asked for. A page with parameters can't be opened again. */
  keepPage(): void {
    if (this.active && !this.hasParams) sessionStorage.setItem(NEXT_PAGE, this.active);
  }

  /** The page that was kept for this start. */
  takeKeptPage(): PageName | undefined {
    const name = sessionStorage.getItem(NEXT_PAGE) ?? '';
    sessionStorage.removeItem(NEXT_PAGE);
    return isPage(name) ? name : undefined;
  }
}

/** A tap on a button doesn't take the focus on every device, and what is typed counts only once its field is left. */
export function leaveField(): void {
  if (document.activeElement instanceof HTMLInputElement) document.activeElement.blur();
}
