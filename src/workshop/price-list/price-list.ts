import { type VehicleType, vehicleTypeLabels } from '../../core/config/vehicle-types.ts';
import { groupBy } from '../../core/group-by.ts';
import type { WorkshopMode } from '../../core/identity.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { workshopSettings } from '../../store/workshop-settings.ts';
import { serviceVariants, vehicleTypeOfVariantName } from '../service-catalog.ts';

interface PriceList {
  services: PricedService[];
  mode: WorkshopMode;
}

export interface PricedService {
  itemId: string;
  name: string;
  prices: ServicePrice[];
}

/** What a service costs for one kind of vehicle, or for every one. */
export interface ServicePrice {
  variantId: string;
  vehicleType: VehicleType | null;
  /** "Motor" */
  label: string;
  amount: number;
}

/** Everything that the workshop does for money. */
export function loadPriceList({ database }: RequestContext): PriceList {
  const variantsOf = groupBy(serviceVariants(database), ({ itemId }) => itemId);
  return {
    mode: workshopSettings(database).mode,
    services: Array.from(variantsOf, ([itemId, variants]) => ({
      itemId,
      name: variants[0]?.itemName ?? '',
      prices: variants.map(({ variantId, variantName, sellPrice }) => {
        const vehicleType = vehicleTypeOfVariantName(variantName);
        const label = vehicleType ? vehicleTypeLabels[vehicleType] : variantName || 'Semua';
        return { variantId, vehicleType, label, amount: sellPrice };
      }),
    })),
  };
}
