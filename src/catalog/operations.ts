import {
  fillUnitCosts,
  loadFormSupplier,
  loadSupplierPrices,
  newGoodsReceiptLine,
  startGoodsReceiptForm,
} from './goods-receipt-form.ts';
import { quoteCart } from './pricing/quote-cart.ts';
import { loadProductEditor, saveProductForm } from './product-editor.ts';

export const operations = {
  loadProductEditor,
  saveProductForm,
  startGoodsReceiptForm,
  newGoodsReceiptLine,
  fillUnitCosts,
  loadSupplierPrices,
  loadFormSupplier,
  quoteCart,
};
export const openOperations = {};
