import { inject, Injectable, Injector } from '@angular/core';
import type { ManagerCheck, ManagerCredentials, ManagerGrant } from '../../ui/manager/manager-check.ts';

/** Hands the manager prompt's question to the session service, which is loaded only then. */
@Injectable()
export class LazyManagerCheck implements ManagerCheck {
  private readonly injector = inject(Injector);

  async validateManager(credentials: ManagerCredentials): Promise<{ data: ManagerGrant }> {
    const { AuthService } = await import('./auth.service.ts');
    return this.injector.get(AuthService).validateManager(credentials);
  }
}
