import { addIcons } from 'ionicons';
import { StorageService } from '../core/records/storage.service.ts';
import { icons } from '../theme/icons.ts';
import { backOfficeUrl } from './back-office.ts';

addIcons(icons);

// Every test starts on a new desktop terminal that is pointed at the demo back office.
beforeEach(() => {
  Object.assign(globalThis, {
    ENV: 'production',
    zqHostName: backOfficeUrl,
    socketHostName: 'http://localhost',
    v: 'v53',
    PLATFORM: 'electron',
  });
  localStorage.clear();
  new StorageService().empty();
});
