/*
 * Releases order locks, signs the device off at the back office and disconnects sockets and
 * peripherals when a session ends. The steps are separate because their order matters to the
 * caller: freeing orders and signing off talk to the back office, so they come before the session
 * is forgotten. Those two are waited for, but only briefly; failures of the loaded services and of
 * the sign-off are logged and don't stop the logout.
 */
import { inject, Injectable } from '@angular/core';
import { DeviceService } from '../../core/device/device.service.ts';
import { later } from '../../core/later.ts';
import { StorageService } from '../../core/records/storage.service.ts';
import { GuestChannel, OutletChannel } from '../../order/ports.ts';
import { AppPlatform } from '../../platform/app-platform.ts';
import { DesktopShell } from '../../platform/desktop-shell.ts';
import { Failures } from '../../ui/failures.ts';

/** The farewell to the back office needs the token, but must not hold the logout up. */
const FAREWELL_MS = 2000;

/**
 * Stops waiting, not the work: a reply after 300 ms ends the wait at 300 ms, one after 5 s leaves
 * it at 2000 ms while the request runs on.
 */
const briefly = (work: Promise<unknown>) =>
  Promise.race([work, new Promise((resolve) => setTimeout(resolve, FAREWELL_MS))]);

/** Lets go of what a session holds outside this page. */
@Injectable({ providedIn: 'root' })
export class Farewell {
  private readonly storage = inject(StorageService);
  private readonly deviceService = inject(DeviceService);
  private readonly desktopShell = inject(DesktopShell);
  private readonly outletChannel = inject(OutletChannel);
  private readonly guestChannel = inject(GuestChannel);
  private readonly customerDisplayService = later(
    async () =>
      (await import('../../services/peripherals/customer-display.service.ts')).CustomerDisplayService,
  );
  private readonly locks = later(
    async () => (await import('../../services/order-actions/order-locks.service.ts')).OrderLocks,
  );
  private readonly log = new Failures('APP').log;

  /** An order that is open at the logout would stay locked for everybody else. */
  async freeOrders(): Promise<void> {
    // Without locks the module isn't even loaded.
    if (!this.storage.read('lockedOrders')?.length) return;
    const freed = this.locks().then((locks) => locks.releaseAll());
    // The catch sits inside the race, so a failure that comes after the time limit is still
    // logged.
    await briefly(freed.catch(this.log));
  }

  async signOff(): Promise<void> {
    // Each call has its own catch, so one failing doesn't cut short the wait for the other.
    const sent = Promise.all([
      this.deviceService.logoutFromDevice().catch(this.log),
      this.deviceService.registerDeviceForPushNotification('').catch(this.log),
    ]);
    await briefly(sent);
  }

  disconnectSockets(): void {
    this.outletChannel.disconnect();
    this.guestChannel.disconnectWebSockets();
  }

  /**
   * Nothing is waited for here; the customer display is disconnected once its module has loaded.
   */
  disconnectDevices(): void {
    this.customerDisplayService()
      .then((display) => display.disconnectCDS())
      .catch(this.log);
    if (AppPlatform.isDesktop) this.desktopShell.send('disconnect-device');
  }
}
