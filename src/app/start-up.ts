import { accountSumsSchema } from '../cash/account-sums.ts';
import { cashIndexes } from '../cash/cash-indexes.ts';
import { persistDefaultCashMode } from '../cash/cash-settings.ts';
import { drawerCheckpointsSchema } from '../cash/drawer-checkpoints.ts';
import { countedCashUpgrade } from '../cash/late-cash.ts';
import { ownersCashUpgrade } from '../cash/owners-cash.ts';
import { catalogIndexes } from '../catalog/catalog-indexes.ts';
import { registerSaleHooks } from '../catalog/pricing/sale-hooks.ts';
import { stockTotalsSchema } from '../catalog/stock-totals.ts';
import { earningWork } from '../commissions/earning-work.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { bringIndexesAndTriggers, isBroughtUpToDate } from '../core/database/indexes-and-triggers.ts';
import { doubledPairsUpgrade } from '../core/database/pairs.ts';
import { hasTable } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { loadDeviceIdentity, loadDeviceInfo } from '../core/device.ts';
import { ErrorLog } from '../core/diagnostics/error-log.ts';
import { draftsSchema } from '../core/drafts.ts';
import { kosManagerUpgrade } from '../core/other-trades/kos-manager.ts';
import { addMissingRoles, roleUpgrades } from '../core/role-upgrades.ts';
import type { TableName } from '../core/schema/contract.ts';
import { ServerAccess } from '../core/server-access.ts';
import type { AppServices } from '../core/services.ts';
import { isJoining } from '../core/sync-settings.ts';
import { runUpgrades, type Upgrade } from '../core/upgrades.ts';
import { customerIndexes } from '../customers/customer-indexes.ts';
import { lateCostIndexes, lateCostsUpgrade } from '../inventory/late-costs.ts';
import { pulledCostsUpgrade } from '../inventory/pulled-costs.ts';
import { earlierStockUpgrade } from '../inventory/pulled-stock.ts';
import { registerTakenGoods } from '../inventory/shelf-stock.ts';
import type { PlatformInfo } from '../platform/device-info.ts';
import type { SendRequest } from '../platform/http.ts';
import { registerArrivalHook } from '../purchasing/goods-arrival.ts';
import { purchasingIndexes } from '../purchasing/purchasing-indexes.ts';
import { registerOwedParts } from '../receivables/debt-book/erase-contact.ts';
import { overpaidDebtsUpgrade } from '../receivables/overpaid-debts.ts';
import { receivableIndexes } from '../receivables/receivable-indexes.ts';
import { saleIndexes } from '../sales/sale-indexes.ts';
import { goodsOnVehicles } from '../service_orders/goods-on-vehicles.ts';
import { approvalIndexes, orderIndexes } from '../service_orders/order-indexes.ts';
import { registerEarningWork } from '../service_orders/take-on-work.ts';
import { vehicleIndexes } from '../service_orders/vehicles/vehicle-indexes.ts';
import { deletedRowsSchema } from '../sync/deleted-rows.ts';
import { exchangedRowsSchema } from '../sync/exchanged-rows.ts';
import { laterTimesSchema } from '../sync/later-times.ts';
import { partChangesSchema } from '../sync/part-changes.ts';
import { moveExtrasIntoColumns } from '../sync/write-row.ts';
import { markSpecialOrderPartsArrived } from '../workshop/parts/parts-arrival.ts';
import { isOwedParts } from '../workshop/parts/waiting-parts.ts';
import { rememberReminders } from '../workshop/sent-reminders.ts';
import { saleHookRegistry } from './sale-hook-registry.ts';
import { startSync } from './start-sync.ts';

/** What start-up needs of the device that the app runs on. */
interface Platform
  extends Pick<
    AppServices,
    | 'photoFiles'
    | 'storePictures'
    | 'supportPhotos'
    | 'storeFile'
    | 'backupFiles'
    | 'backupCopy'
    | 'startAgain'
    | 'readRegionFile'
  > {
  info: PlatformInfo;
  sendRequest: SendRequest;
}

/**
 * What the device adds for itself to the schema that all devices share, so that it finds its way through years of data.
 */
const deviceSchema = [
  draftsSchema,
  catalogIndexes,
  lateCostIndexes,
  stockTotalsSchema,
  cashIndexes,
  accountSumsSchema,
  drawerCheckpointsSchema,
  customerIndexes,
  receivableIndexes,
  saleIndexes,
].join('');

/** The rest of it, by a table that not every build has. */
const deviceSchemaOf: { readonly [Table in TableName]?: string } = {
  payables: purchasingIndexes,
  service_orders: orderIndexes,
  service_order_approvals: approvalIndexes,
  vehicles: vehicleIndexes,
};

/** What the first start of a build still has to do once the store has all its tables and columns. */
export function bringSchema(database: AppDatabase): void {
  if (isBroughtUpToDate(database)) return;
  runInTransaction(database, () => {
    const ofBuild = Object.entries(deviceSchemaOf).map(([table, schema]) => (hasTable(database, table) ? schema : ''));
    const ofSync = [laterTimesSchema, deletedRowsSchema, partChangesSchema].map((schema) => schema(database.contract));
    bringIndexesAndTriggers(database, [deviceSchema, exchangedRowsSchema, ...ofBuild, ...ofSync].join(''));
    moveExtrasIntoColumns(database);
  });
}

/** Every upgrade that stores of earlier versions get once; new ones stand at the end. */
const upgrades: readonly Upgrade[] = [
  ...roleUpgrades,
  overpaidDebtsUpgrade,
  doubledPairsUpgrade,
  rememberReminders,
  kosManagerUpgrade,
  earlierStockUpgrade,
  pulledCostsUpgrade,
  lateCostsUpgrade,
  countedCashUpgrade,
  ownersCashUpgrade,
];

/** Everything that must have happened, in this order, before the first screen may ask for anything. */
export function startServices(database: AppDatabase, platform: Platform, serverAddress: string): AppServices {
  // First, so that it hears of everything that can't be read.
  const errorLog = new ErrorLog(database);
  registerSaleHooks(saleHookRegistry);
  registerArrivalHook(markSpecialOrderPartsArrived);
  registerTakenGoods(goodsOnVehicles);
  registerOwedParts(isOwedParts);
  registerEarningWork(earningWork);
  bringSchema(database);
  // A store that is still being downloaded gets the rest of its roles, and their rights, from the other devices.
  if (!isJoining(database)) {
    addMissingRoles(database);
    runUpgrades(database, upgrades);
  }
  persistDefaultCashMode(database);
  const services: AppServices = {
    database,
    device: loadDeviceIdentity(database, platform.info),
    deviceInfo: loadDeviceInfo(platform.info),
    serverAccess: new ServerAccess(database, serverAddress, platform.sendRequest),
    errorLog,
    photoFiles: platform.photoFiles,
    storePictures: platform.storePictures,
    supportPhotos: platform.supportPhotos,
    storeFile: platform.storeFile,
    backupFiles: platform.backupFiles,
    backupCopy: platform.backupCopy,
    startAgain: platform.startAgain,
    readRegionFile: platform.readRegionFile,
    session: null,
  };
  startSync(services);
  return services;
}
