/*
 * Works out the build kind and the addresses of the servers and pages that the app talks to. The
 * addresses are getters, so each read takes the current settings and page location. Most pass
 * through `byBuild`, which picks by build kind, and build on `host`; the sockets skip both and
 * join a configured host to a port.
 */
import { settings } from '../platform/settings.ts';

export const EnvironmentType = {
  DEVELOPMENT: 'development',
  STAGING: 'staging',
  PRODUCTION: 'production',
} as const;
export type EnvironmentType = (typeof EnvironmentType)[keyof typeof EnvironmentType];

const SOCKET_PORTS = {
  daycloseNotification: 8991,
  morvelNotification: 8993,
  contactlessNotification: 8994,
  cloudprintNotification: 8995,
} as const;
export type SocketName = keyof typeof SOCKET_PORTS;

/**
 * The page's own host name wins, always with https and without its port. The configured host
 * serves only on localhost or where the page has no host name.
 */
function host(): string {
  const { hostname } = location;
  return hostname === 'localhost' || hostname === '' ? (settings.zqHostName ?? '') : `https://${hostname}`;
}

/**
 * Staging uses the production address unless it is given its own. An empty address is valid, as
 * for `appUrl` in development; only a build kind outside the three throws.
 */
function byBuild(development: string, production: string, staging = production): string {
  const address = { development, staging, production }[AppEnvironment.ENV] as string | undefined;
  if (address === undefined) throw new Error('Unknown environment');
  return address;
}

/**
 * A port from the settings replaces the built-in one for that socket alone.
 */
const socket = (name: SocketName) =>
  `${settings.socketHostName ?? ''}:${settings.socketPorts?.[name] ?? SOCKET_PORTS[name]}`;
const webSocket = (name: SocketName) => socket(name).replace('http', 'ws');

const urls = {
  get baseUrl(): string {
    return byBuild(host(), host());
  },
  get appUrl(): string {
    return byBuild('', `${host()}/app2`);
  },
  get apiUrl(): string {
    return `${byBuild('/api', `${host()}/${AppEnvironment.dataVersion}/sl/service`)}/index.php/`;
  },
  get pingUrl(): string {
    return byBuild('/torv/', `${host()}/${AppEnvironment.dataVersion}/static/torv/`);
  },
  /** The first-generation web back office. */
  get r3Url(): string {
    return byBuild('/browser', `${host()}/app/cloudPOS`);
  },
  get ReportViewerUrl(): string {
    return `${urls.r3Url}/reportingtool/viewer.php`;
  },
  /** External hotel systems. */
  get zqExtUrl(): string {
    return byBuild('/zq_ext', `${host()}/ext/v1`);
  },
  /** Single sign-on of the hotel product. */
  get hcySNSUrl(): string {
    return `${settings.singleSignOnHostName ?? urls.baseUrl}/snslogin`;
  },
  /** Over plain http, because it talks to printers on the local network. */
  get printingUrl(): string {
    // In development `appUrl` is empty, so this is the relative "/printing.html".
    return `${urls.appUrl.replace('https', 'http')}/printing.html`;
  },
  get imageBucket(): string {
    const images = settings.imageHostName ?? `${host()}/logo`;
    return byBuild('/logo', `${images}/`, `${images}/local/`);
  },
  get onlinePayment(): string {
    return `${settings.paymentHostName ?? urls.baseUrl}/commonpg/pgservices.php`;
  },
  get onlineExtPg(): string {
    return `${byBuild(host(), urls.appUrl)}/pgservice.html`;
  },
  /** The announcement server. */
  get watchDog(): string {
    return byBuild('/api', settings.announcementHostName ?? `${host()}/api`);
  },
  get daycloseNotificationSocket(): string {
    return socket('daycloseNotification');
  },
  get morvelNotificationSocket(): string {
    return webSocket('morvelNotification');
  },
  get contactlessNotificationSocket(): string {
    return webSocket('contactlessNotification');
  },
  get cloudprintNotificationSocket(): string {
    return socket('cloudprintNotification');
  },
};

/** The build kind and every address that follows from it. */
export const AppEnvironment = {
  SOCKET_PORTS,
  urls,

  // The cast checks nothing: an unknown kind passes here and throws later, in `byBuild`.
  get ENV(): EnvironmentType {
    return (settings.ENV ?? EnvironmentType.DEVELOPMENT) as EnvironmentType;
  },

  get dataVersion(): string {
    return settings.v ?? '';
  },
};
