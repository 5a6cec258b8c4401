import { AppPlatform } from '../../platform/app-platform.ts';
import { AppEnvironment } from '../app-environment.ts';
import type { StorageService } from '../records/storage.service.ts';

export const APP_NAME = 'veltra';
const ANONYMOUS_PATHS = ['authentication/login', 'authentication/switch'];
const BROWSER = 'Browser';

export type RequestBody = Record<string, unknown>;

/** A call to an inner path ("controller/action") whose request travels as JSON text. */
export interface TunnelBody extends RequestBody {
  url: string;
  data?: string | null;
}

export function tunnel(url: string, request: unknown): TunnelBody {
  return { url, data: JSON.stringify(request) };
}

/** Encoded name=value pairs; members that aren't set are left out. */
export function queryText(values: object): string {
  return Object.entries(values as Record<string, string | undefined>)
    .flatMap(([name, value]) =>
      value === undefined ? [] : `${encodeURIComponent(name)}=${encodeURIComponent(value)}`,
    )
    .join('&');
}

/** The inner path is repeated in the address, where the server's logs and routers see it. */
export function addressOf(url: string, body: RequestBody): string {
  const inner = body['url'];
  return typeof inner === 'string' && inner ? `${url}?p=${inner.replace('?', '&')}` : url;
}

/** A copy of `data` that says which company, user and device is asking. */
export function withIdentity(
  storage: StorageService,
  data: object | null | undefined,
  path = '',
): RequestBody {
  const body: RequestBody = { ...data, app_name: APP_NAME };
  if (ANONYMOUS_PATHS.includes(path)) return body;

  body['companyunkid'] ||= storage.read('companySetting')?.companyid;
  body['userunkid'] ||= storage.read('userSetting')?.userunkid;
  const snsusername = storage.read('snsusername');
  if (storage.read('snslogin') === true && snsusername) body['snsusername'] = snsusername;

  const device = storage.read('appSetting');
  if (AppPlatform.isWeb) {
    Object.assign(body, { appdeviceunkid: BROWSER, appversion: BROWSER, device_name: BROWSER });
  } else if (device) {
    Object.assign(body, { appdeviceunkid: device.appdeviceunkid, device_name: device.device_name });
    body['appversion'] ??= device.appversion;
  }
  return { ...body, platform: AppPlatform.PLATFORM, dataversion: AppEnvironment.dataVersion };
}
