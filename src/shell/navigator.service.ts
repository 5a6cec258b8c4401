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
  /** The next root, while its script loads. */
  private coming?: { name: PageName };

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

  /** Replaces the whole stack, always with a new instance of the page. The one asked for last stays. */
  async setRoot<N extends PageName>(name: N, params?: PageParams<N>): Promise<void> {
    const coming = (this.coming = { name });
    let page;
    try {
      page = await loadPage(name);
      if (this.coming !== coming) return;
      this.names = [name];
      this.mayLeave = undefined;
    } finally {
      if (this.coming === coming) this.coming = undefined;
    }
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
