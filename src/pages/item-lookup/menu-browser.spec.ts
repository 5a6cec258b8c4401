import { TestBed } from '@angular/core/testing';
import { demo } from '../../testing/back-office.ts';
import { signIn } from '../../testing/sign-in.ts';
import { fault } from '../../testing/till.ts';
import { AlertService } from '../../ui/alert/alert.service.ts';
import { MenuBrowser } from './menu-browser.ts';

it("asks the hub again for the marketplaces' menus after a failure, and says so when none come", async () => {
  await demo('reset', {});
  TestBed.configureTestingModule({ providers: [MenuBrowser] });
  await signIn('manager', { outlet: 'Garden Bar' });
  const told = vi.spyOn(TestBed.inject(AlertService), 'showNotification').mockReturnValue();
  const browser = TestBed.inject(MenuBrowser);
  await fault('hub:getmenudropdownlist', 'http', { times: 2 });
  browser.loadMenuportalCombo();
  expect(await browser.allMenus()).toHaveLength(1);
  expect(told.mock.calls).toEqual([[expect.stringContaining('only the own menu'), expect.any(Number)]]);
  expect((await browser.allMenus()).length).toBeGreaterThan(1);
  expect(told).toHaveBeenCalledOnce();
});
