import { shellBridge } from './native-bridges.ts';
import { settings } from './settings.ts';

export const PlatformType = { WEB: 'web', IOS: 'ios', ANDROID: 'android', ELECTRON: 'electron' } as const;
export type PlatformType = (typeof PlatformType)[keyof typeof PlatformType];

/** The kind of terminal that this build is. Whether a native shell is really there is another question. */
export const AppPlatform = {
  get PLATFORM(): PlatformType {
    return (settings.PLATFORM ?? PlatformType.WEB) as PlatformType;
  },

  /** The browser build, which keeps no orders and is no registered device. */
  get isWeb(): boolean {
    return AppPlatform.PLATFORM === PlatformType.WEB;
  },

  get isDesktop(): boolean {
    return AppPlatform.PLATFORM === PlatformType.ELECTRON;
  },

  get isPhone(): boolean {
    return AppPlatform.PLATFORM === PlatformType.ANDROID || AppPlatform.PLATFORM === PlatformType.IOS;
  },

  /** In a browser, be it as a terminal: the server brings each new build, and nothing has to be installed. */
  get isServed(): boolean {
    return AppPlatform.isWeb || (AppPlatform.isDesktop && !shellBridge());
  },

  get STORE_LINKS(): Record<'android' | 'ios' | 'windows' | 'web', string> {
    return { android: '', ios: '', windows: '', ...settings.storeLinks, web: '' };
  },

  /** Not set on the desktop, whose update notice brings its own link. */
  get STORE_LINK(): string | undefined {
    const platform = AppPlatform.PLATFORM;
    return platform === PlatformType.ELECTRON ? undefined : AppPlatform.STORE_LINKS[platform];
  },
};
