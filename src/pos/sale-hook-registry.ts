import type { SaleHook } from '../catalog/pricing/sale-hooks.ts';
import { appointmentsHook } from './hooks/appointments.ts';
import { earnedPointsHook } from './hooks/earned-points.ts';
import { memberDiscountHook } from './hooks/member-discount.ts';
import { optionIngredientsHook } from './hooks/option-ingredients.ts';
import { qrTableBillsHook } from './hooks/qr-table-bills.ts';
import { rewardLinesHook } from './hooks/reward-lines.ts';
import { serviceMaterialsHook } from './hooks/service-materials.ts';
import { serviceOrdersHook } from './hooks/service-orders.ts';
import { stockLotsHook } from './hooks/stock-lots.ts';
import { visitPackagesHook } from './hooks/visit-packages.ts';
import { voucherHook } from './hooks/vouchers.ts';

/**
 * Who takes part in every sale, in the order of their turns. A sale earns its points before it spends any, and a
 * cashier reads the refusal of the first hook that has one.
 */
export const saleHookRegistry: readonly SaleHook[] = [
  earnedPointsHook,
  rewardLinesHook,
  memberDiscountHook,
  voucherHook,
  optionIngredientsHook,
  qrTableBillsHook,
  visitPackagesHook,
  serviceOrdersHook,
  serviceMaterialsHook,
  appointmentsHook,
  stockLotsHook,
];
