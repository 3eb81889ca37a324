import type { SaleHook } from '../catalog/pricing/sale-hooks.ts';
import { voucherHook } from './sale-vouchers.ts';

/**
 * Who takes part in every sale, in the order of their turns. A module for earned points stands before the vouchers;
 * rewards go with them, and option ingredients, visit packages, service orders, materials and lots come after.
 */
export const saleHookRegistry: readonly SaleHook[] = [voucherHook];
