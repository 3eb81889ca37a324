import * as v from 'valibot';
import type { AppDatabase } from '../../core/database/database.ts';
import { invalidError } from '../../core/errors.ts';
import { orNull, orUndefined, wholeNumber } from '../../core/json.ts';
import { readSetting, writeSetting } from '../../core/settings.ts';

/** How a restaurant works. */
export interface FoodSettings {
  serviceChargeBps: number;
  printTickets: boolean;
  serviceChargeVariantId: string | null;
  /** After how many minutes the kitchen sees an order in yellow, and in red. */
  kitchenWarnMinutes: number;
  kitchenLateMinutes: number;
}

const charge = { serviceChargeBps: orUndefined(wholeNumber) };
/** Each device may have its own ticket printer. Earlier versions kept this with the settings of the store. */
const ticketShape = v.looseObject({ printTickets: orUndefined(v.boolean()) });
const storeShape = v.looseObject({
  ...ticketShape.entries,
  ...charge,
  serviceChargeVariantId: orNull(v.string()),
  kitchenWarnMinutes: v.fallback(wholeNumber, 10),
  kitchenLateMinutes: v.fallback(wholeNumber, 20),
});
const tillShape = v.object(charge);

export function loadFoodSettings(database: AppDatabase): FoodSettings {
  const store = readSetting(database, 'fnb', storeShape);
  const { printTickets = store.printTickets ?? true } = readSetting(database, 'fnb.device', ticketShape);
  const { serviceChargeVariantId, kitchenWarnMinutes, kitchenLateMinutes } = store;
  const serviceChargeBps = store.serviceChargeBps ?? readSetting(database, 'pos', tillShape).serviceChargeBps ?? 0;
  return { serviceChargeBps, printTickets, serviceChargeVariantId, kitchenWarnMinutes, kitchenLateMinutes };
}

/** Notes as what service charges are sold. What earlier versions kept elsewhere moves along. */
export function saveServiceChargeVariant(database: AppDatabase, variantId: string): FoodSettings {
  const known = loadFoodSettings(database);
  if (known.kitchenWarnMinutes >= known.kitchenLateMinutes) {
    throw invalidError('Batas merah harus lebih lama dari batas kuning');
  }
  const { printTickets: former, ...stored } = readSetting(database, 'fnb', ticketShape);
  if (former !== undefined || known.serviceChargeVariantId !== variantId) {
    writeSetting(database, 'fnb', { ...stored, serviceChargeVariantId: variantId });
  }
  if (former !== undefined) {
    const own = readSetting(database, 'fnb.device', ticketShape);
    writeSetting(database, 'fnb.device', { ...own, printTickets: known.printTickets });
  }
  return loadFoodSettings(database);
}
