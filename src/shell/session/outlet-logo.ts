import { inject, Injectable } from '@angular/core';
import { ApiService } from '../../core/api/api.service.ts';
import { Common } from '../../core/common.ts';
import { DatabaseService } from '../../core/database/database.service.ts';
import { NetworkStatusService } from '../../core/network/network-status.service.ts';
import { AuthService } from '../../services/session/auth.service.ts';

const LOGO_KEY = 'outlet-logo';

/** Another outlet's must not get onto a bill. */
interface StoredLogo {
  path: string;
  logo: string;
}

/** Where the print drivers find the outlet's logo, as a data URL. */
const veltra = ((globalThis as { veltra?: { logo?: string } }).veltra ??= {});

@Injectable({ providedIn: 'root' })
export class OutletLogo {
  private readonly API = inject(ApiService);
  private readonly auth = inject(AuthService);
  private readonly databaseService = inject(DatabaseService);
  private readonly internetService = inject(NetworkStatusService);
  private readonly common = new Common();

  /** The stored logo serves until the image store has answered, and when it doesn't. */
  async load(): Promise<void> {
    const path = () => this.common.getOutletConfig('other')?.outletLogo;
    const wanted = path();
    const stored = await this.databaseService.getConfiguration<StoredLogo>(LOGO_KEY);
    veltra.logo = wanted && stored?.path === wanted ? stored.logo : undefined;
    if (!wanted || !this.internetService.online) return;
    const logo = await asDataUrl(await this.API.getImage(wanted));
    // Every write to the configuration has the menu read again.
    if (logo === veltra.logo || path() !== wanted || !this.auth.checkForSession()) return;
    veltra.logo = logo;
    await this.databaseService.saveConfiguration(LOGO_KEY, { path: wanted, logo } satisfies StoredLogo);
  }
}

function asDataUrl(image: Blob): Promise<string> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onload = () => resolve(reader.result as string);
    reader.onerror = () => reject(reader.error);
    reader.readAsDataURL(image);
  });
}
