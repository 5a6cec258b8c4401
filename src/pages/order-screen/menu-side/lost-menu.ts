import { inject, Injectable } from '@angular/core';
import { Common } from '../../../core/common.ts';
import { StorageService } from '../../../core/records/storage.service.ts';
import { MenuStore } from '../../../order/items/menu-store.ts';
import { AuthService } from '../../../services/session/auth.service.ts';
import { FreshFrontData } from '../../../services/session/fresh-front-data.ts';

/** The configuration database can lose the menu in the middle of a session: emptied, evicted, or cut off in a write. */
@Injectable({ providedIn: 'root' })
export class LostMenu {
  private readonly storage = inject(StorageService);
  private readonly auth = inject(AuthService);
  private readonly menuStore = inject(MenuStore);
  private readonly freshFrontData = inject(FreshFrontData);

  /** Ask after the menu has been loaded. */
  get isLost(): boolean {
    return this.storage.read('isMenuActive') === true && !Object.keys(this.menuStore.menu).length;
  }

  /** True once it is stored again, with the taxes and modifiers that go with it. */
  async fetchAgain(): Promise<boolean> {
    const front = Common.isInternetAccess() && (await this.freshFrontData.fetch());
    if (!front) return false;
    await this.auth.saveFrontdata(front);
    return true;
  }
}
