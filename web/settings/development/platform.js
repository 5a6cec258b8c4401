// A terminal that keeps orders without a network; open `/?platform=web` for the online-only browser build.
globalThis.PLATFORM ??= new URLSearchParams(location.search).get('platform') ?? 'electron';
