// "web", "electron" (a desktop terminal), "android" or "ios". All but "web" keep orders without a network.
globalThis.PLATFORM ??= 'web';
