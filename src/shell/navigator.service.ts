import { Injectable } from '@angular/core';
import type { IonNav } from '@ionic/angular';
import { loadPage, type PageName, type PageParams } from './pages.ts';

/** The stack of pages. Parameters become the page's public fields before `ngOnInit`. Injected as `nav`. */
@Injectable({ providedIn: 'root' })
export class NavigatorService {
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

  /** Replaces the whole stack, always with a new instance of the page. */
  async setRoot<N extends PageName>(name: N, params?: PageParams<N>): Promise<void> {
    const page = await loadPage(name);
    this.names = [name];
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
