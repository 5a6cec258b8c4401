import { Injectable, type ViewContainerRef } from '@angular/core';

/** The side menu is made for the first page that offers it. A till that stays on the order screen has none. */
@Injectable({ providedIn: 'root' })
export class SideMenuPlace {
  private place?: ViewContainerRef;

  attach(place: ViewContainerRef): void {
    this.place = place;
  }

  async fill(): Promise<void> {
    const { SideMenuComponent } = await import('./side-menu.component.ts');
    if (this.place?.length === 0)
      this.place.createComponent(SideMenuComponent).changeDetectorRef.detectChanges();
  }
}
