import { forRight } from '../core/door.ts';
import { loadCartBill, sellCart } from './cart-payment.ts';
import { loadCashierCart } from './cashier-cart.ts';
import { loadCashierCatalog } from './cashier-catalog.ts';
import { countHeldSales, deleteHeldSale, holdSale, listHeldSales, restoreHeldSale } from './held-sales.ts';
import { findPostedSale } from './post-sale.ts';
import { findScannedCode } from './scanned-code.ts';

export const operations = {
  ...forRight('catalog.view', { findScannedCode, loadCashierCatalog }),
  ...forRight('sales.checkout', {
    countHeldSales,
    deleteHeldSale,
    findPostedSale,
    holdSale,
    listHeldSales,
    loadCartBill,
    loadCashierCart,
    restoreHeldSale,
    sellCart,
  }),
};
