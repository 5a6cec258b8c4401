import { type AbstractType, inject, Injector, type Provider, type ProviderToken } from '@angular/core';

/** A service whose code isn't part of its caller's. Calling it gives the service, loaded if need be. */
export interface Later<Service> {
  (): Promise<Service>;
  /** The service once it has been loaded this way; for what need not be told before it has begun. */
  loaded?: Service;
}

/**
 * Like `inject`, for a service that is loaded when first used:
 * `private readonly hotel = later(async () => (await import('./hotel-step.ts')).HotelStep)`.
 */
export function later<Service>(load: () => Promise<ProviderToken<Service>>): Later<Service> {
  const injector = inject(Injector);
  const service: Later<Service> = async () => (service.loaded ??= injector.get(await load()));
  return service;
}

type Operations<Port> = { [Name in keyof Port]: (...args: never[]) => Promise<unknown> | void };

/** What Angular and `await` look for on any object. */
const PROBES: readonly (string | symbol)[] = ['then', 'ngOnDestroy'];

/**
 * Answers for a port of a lower layer with a service that is loaded at the first call. Calls keep their order;
 * those before the load run later, so an argument that the caller goes on changing must be a copy.
 */
export function provideLater<Port extends Operations<Port>>(
  port: AbstractType<Port>,
  load: () => Promise<ProviderToken<NoInfer<Port>>>,
): Provider {
  return { provide: port, useFactory: () => forwardTo(later(load)) };
}

function forwardTo<Port>(service: Later<Port>): object {
  let waiting = 0;
  const call = (target: Port, name: keyof Port, args: unknown[]) =>
    (target[name] as (...args: unknown[]) => unknown)(...args);
  const callOnceLoaded = async (name: keyof Port, args: unknown[]) => {
    waiting++;
    return call(await service().finally(() => waiting--), name, args);
  };
  return new Proxy(
    {},
    {
      get: (_, name) =>
        typeof name === 'symbol' || PROBES.includes(name)
          ? undefined
          : (...args: unknown[]) =>
              service.loaded && !waiting
                ? call(service.loaded, name as keyof Port, args)
                : callOnceLoaded(name as keyof Port, args),
    },
  );
}
