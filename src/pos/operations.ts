import { loadCartBill, sellCart } from './cart-payment.ts';
import { loadCashierCart } from './cashier-cart.ts';
import { loadCashierCatalog } from './cashier-catalog.ts';
import { postSale } from './post-sale.ts';
import { findScannedCode } from './scanned-code.ts';
import { canTakeCash } from './take-cash.ts';

export const operations = {
  canTakeCash,
  findScannedCode,
  loadCartBill,
  loadCashierCart,
  loadCashierCatalog,
  postSale,
  sellCart,
};
export const openOperations = {};
