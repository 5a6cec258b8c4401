import { inject, NgZone, type Type } from '@angular/core';

/**
 * Injects one of Ionic's overlay controllers outside Angular's zone. Its elements run in the zone in which it was
 * made, and the first of them listens to every key and focus change for good: none of that needs the screen checked.
 */
export function injectOverlays<Controller>(controller: Type<Controller>): Controller {
  return inject(NgZone).runOutsideAngular(() => inject(controller));
}
