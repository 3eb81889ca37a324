import type { SaleHook } from '../catalog/pricing/sale-hooks.ts';
import { appointmentsHook } from '../pos/hooks/appointments.ts';
import { earnedPointsHook } from '../pos/hooks/earned-points.ts';
import { memberDiscountHook } from '../pos/hooks/member-discount.ts';
import { optionIngredientsHook } from '../pos/hooks/option-ingredients.ts';
import { qrTableBillsHook } from '../pos/hooks/qr-table-bills.ts';
import { rewardLinesHook } from '../pos/hooks/reward-lines.ts';
import { serviceMaterialsHook } from '../pos/hooks/service-materials.ts';
import { stockLotsHook } from '../pos/hooks/stock-lots.ts';
import { visitPackagesHook } from '../pos/hooks/visit-packages.ts';
import { voucherHook } from '../pos/hooks/vouchers.ts';
import { serviceOrdersHook } from '../service_orders/voided-payments.ts';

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
