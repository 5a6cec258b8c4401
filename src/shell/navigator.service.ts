import { Injectable } from '@angular/core';
import type { IonNav } from '@ionic/angular';
import { loadPage, type PageName, type PageParams } from './pages.ts';

/** The stack of pages. Parameters become the page's public fields before `ngOnInit`. Injected as `nav`. */
@Injectable({ providedIn: 'root' })
export class NavigatorService {
  /** Set by a page with unsaved work, for as long as it stands: false when the user stays. Ask it before leaving. */
  mayLeave?: () => Promise<boolean>;

  private stack!: IonNav;
  private names: PageName[] = [];

  attach(stack: IonNav): void {
    this.stack = stack;
  }

  /** The page on top. */
  get active(): PageName | undefined {
    return this.names.at(-1);
  }

  canGoBack(): boolean {
    return this.names.length > 1;
  }

  /** Replaces the whole stack, always with a new instance of the page. The one asked for last stays. */
  async setRoot<N extends PageName>(name: N, params?: PageParams<N>): Promise<void> {
    const before = this.names;
    // Before the page has loaded, so that nobody opens it a second time meanwhile.
    const names: PageName[] = (this.names = [name]);
    const page = await loadPage(name).catch((error: unknown) => {
      if (this.names === names) this.names = before;
      throw error;
    });
    if (this.names !== names) return;
    this.mayLeave = undefined;
    await this.stack.setRoot(page, params);
  }

  async push<N extends PageName>(name: N, params?: PageParams<N>): Promise<void> {
    const page = await loadPage(name);
    this.names.push(name);
    await this.stack.push(page, params);
  }

  async pop(): Promise<void> {
    if (!this.canGoBack()) return;
    this.names.pop();
    await this.stack.pop();
  }
}
