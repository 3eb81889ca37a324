import { ensureDefaultCashMode } from '../cash/cash-settings.ts';
import { registerSaleHooks } from '../catalog/pricing/sale-hooks.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { describeDevice, loadDeviceIdentity, type PlatformInfo } from '../core/device.ts';
import { ErrorLog } from '../core/diagnostics/error-log.ts';
import { upgradeRoles } from '../core/role-upgrades.ts';
import { ServerAccess } from '../core/server-access.ts';
import type { AppServices } from '../core/services.ts';
import { autoMergeCustomers } from '../customers/auto-merge.ts';
import { createCustomerIndexes } from '../customers/customer-indexes.ts';
import { saleHookRegistry } from '../pos/sale-hook-registry.ts';

/** Everything that must have happened, in this order, before the first screen may ask for anything. */
export function startServices(database: AppDatabase, platform: PlatformInfo, serverAddress: string): AppServices {
  registerSaleHooks(saleHookRegistry);
  upgradeRoles(database);
  ensureDefaultCashMode(database);
  const services: AppServices = {
    database,
    device: loadDeviceIdentity(database, platform),
    deviceInfo: describeDevice(platform),
    serverAccess: new ServerAccess(database, serverAddress),
    errorLog: new ErrorLog(database),
    session: null,
  };
  createCustomerIndexes(database);
  autoMergeCustomers(database, { full: true });
  return services;
}
