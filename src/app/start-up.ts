import type { AppDatabase } from '../core/database/database.ts';
import { describeDevice, loadDeviceIdentity, type PlatformInfo } from '../core/device.ts';
import { ErrorLog } from '../core/diagnostics/error-log.ts';
import { upgradeRoles } from '../core/role-upgrades.ts';
import { ServerAccess } from '../core/server-access.ts';
import type { AppServices } from '../core/services.ts';

/** Everything that must have happened, in this order, before the first screen may ask for anything. */
export function startServices(database: AppDatabase, platform: PlatformInfo, serverAddress: string): AppServices {
  upgradeRoles(database);
  return {
    database,
    device: loadDeviceIdentity(database, platform),
    deviceInfo: describeDevice(platform),
    serverAccess: new ServerAccess(database, serverAddress),
    errorLog: new ErrorLog(database),
    session: null,
  };
}
