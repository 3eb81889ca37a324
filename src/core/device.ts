import * as v from 'valibot';
import type { PlatformInfo } from '../platform/device-info.ts';
import type { AppDatabase } from './database/database.ts';
import { appIdentity } from './identity.ts';
import { uuidV7 } from './ids.ts';
import { orNull } from './json.ts';
import { readSetting, writeSetting } from './settings.ts';

/** Names the device towards the server. */
export interface DeviceIdentity {
  id: string;
  model: string;
  appVersion: string;
  platform: 'android';
}

/** Describes the device in reports. */
export interface DeviceInfo {
  platform: 'android';
  appId: string;
  abi: string | null;
  os: string | null;
  model: string | null;
}

const deviceShape = v.object({ id: orNull(v.string()) });

/** A platform id is used as it is; without one the device gets an id of its own that stays. */
export function loadDeviceIdentity(database: AppDatabase, platform: PlatformInfo): DeviceIdentity {
  let id = platform.androidId || readSetting(database, 'device', deviceShape).id;
  if (!id) {
    id = generateDeviceId();
    writeSetting(database, 'device', { id });
  }
  return { id, model: platform.model ?? 'Android', appVersion: appIdentity.version, platform: 'android' };
}

/** "ZD-" and four groups taken from the random end of a new id. */
function generateDeviceId(): string {
  const digits = uuidV7().replaceAll('-', '').toUpperCase();
  return `ZD-${digits.slice(16).match(/.{4}/g)?.join('-')}`;
}

export function loadDeviceInfo(platform: PlatformInfo): DeviceInfo {
  const api = platform.sdk ? ` (API ${platform.sdk})` : '';
  return {
    platform: 'android',
    appId: appIdentity.appId,
    abi: platform.abi || null,
    os: platform.release ? `Android ${platform.release}${api}` : null,
    model: platform.model ?? null,
  };
}
