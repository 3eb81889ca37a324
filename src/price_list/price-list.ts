import { hasPermission } from '../core/access.ts';
import { type VehicleType, vehicleTypeLabels } from '../core/config/vehicle-types.ts';
import { groupBy } from '../core/group-by.ts';
import type { WorkshopMode } from '../core/identity.ts';
import type { RequestContext } from '../core/request-context.ts';
import { workshopSettings } from '../store/workshop-settings.ts';
import { serviceVariants, vehicleTypeOfVariantName } from './service-catalog.ts';

interface PriceList {
  services: PricedService[];
  mode: WorkshopMode;
}

export interface PricedService {
  itemId: string;
  name: string;
  /** Only those who could bring it back see it. */
  isHidden: boolean;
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
export function loadPriceList(context: RequestContext): PriceList {
  const { database } = context;
  const seesHidden = hasPermission(context, 'catalog.manage');
  const shown = serviceVariants(database).filter(({ isHidden }) => seesHidden || !isHidden);
  const variantsOf = groupBy(shown, ({ itemId }) => itemId);
  return {
    mode: workshopSettings(database).mode,
    services: Array.from(variantsOf, ([itemId, variants]) => ({
      itemId,
      name: variants[0]?.itemName ?? '',
      isHidden: variants[0]?.isHidden ?? false,
      prices: variants.map(({ variantId, variantName, sellPrice }) => {
        const vehicleType = vehicleTypeOfVariantName(variantName);
        const label = vehicleType ? vehicleTypeLabels[vehicleType] : variantName || 'Semua';
        return { variantId, vehicleType, label, amount: sellPrice };
      }),
    })),
  };
}
