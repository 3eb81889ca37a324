import { pricedVehicleTypes } from '../core/config/vehicle-types.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import type { RequestContext } from '../core/request-context.ts';
import { workshopSettings } from '../store/workshop-settings.ts';
import { saveServicePackage } from './save-service.ts';

/** What every workshop does, at a price that its owner may change. */
const defaultServices = [
  { name: 'Servis ringan', prices: { MOTOR: 50_000, CAR_SMALL: 150_000, CAR_BIG: 200_000 }, favorite: true },
  { name: 'Ganti oli (jasa)', prices: { MOTOR: 10_000, CAR_SMALL: 25_000, CAR_BIG: 35_000 } },
  { name: 'Servis rem', prices: { MOTOR: 35_000, CAR_SMALL: 100_000, CAR_BIG: 125_000 } },
  { name: 'Tune up', prices: { MOTOR: 75_000, CAR_SMALL: 250_000, CAR_BIG: 300_000 } },
];

/** Lets a workshop that has no services take its first vehicle in at once. */
export function seedDefaultWorkshopServices(context: RequestContext): void {
  const { database } = context;
  runInTransaction(database, () => {
    if (database.selectOne("SELECT 1 FROM items WHERE item_type = 'SERVICE' AND deleted_at IS NULL")) return;
    const types = pricedVehicleTypes(workshopSettings(database).mode);
    for (const { prices, ...service } of defaultServices) {
      const offered = Object.fromEntries(Object.entries(prices).filter(([type]) => types.some((one) => one === type)));
      saveServicePackage(context, { ...service, itemId: null, prices: offered });
    }
  });
}
