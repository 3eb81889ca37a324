import { loadCartBill, sellCart } from './cart-payment.ts';
import { loadCashierCart } from './cashier-cart.ts';
import { loadCashierCatalog } from './cashier-catalog.ts';
import { countHeldSales, deleteHeldSale, holdSale, listHeldSales, restoreHeldSale } from './held-sales.ts';
import { findScannedCode } from './scanned-code.ts';

export const operations = {
  countHeldSales,
  deleteHeldSale,
  findScannedCode,
  holdSale,
  listHeldSales,
  loadCartBill,
  loadCashierCart,
  loadCashierCatalog,
  restoreHeldSale,
  sellCart,
};
