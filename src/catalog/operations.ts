import { forRight, forSignedIn } from '../core/door.ts';
import { findVariantByCode, lookupPurchaseBarcode, searchCatalogVariants } from './catalog-search.ts';
import { loadInventoryList } from './inventory-list.ts';
import { loadPackageDetail } from './package-detail.ts';
import { type QuoteRequest, withoutCosts } from './pricing/quote.ts';
import { quoteCart } from './pricing/quote-cart.ts';
import { loadProductEditor, saveProductForm } from './product-editor.ts';
import { loadProductVariants } from './product-variants.ts';
import { postStockAdjustment } from './stock-adjustment.ts';
import { loadVariantStockCard } from './stock-card.ts';
import { loadCountableGoods, loadTransferableGoods } from './stocked-goods.ts';

export const operations = {
  ...forSignedIn({
    quoteCart: (context, cart: QuoteRequest, at?: Date) => withoutCosts(quoteCart(context, cart, at)),
  }),
  ...forRight('catalog.view', { loadPackageDetail, loadProductVariants }),
  // Whoever may open a list of goods to choose from may search and scan in it.
  ...forRight(['catalog.view', 'catalog.manage', 'purchasing.view'], {
    findVariantByCode,
    lookupPurchaseBarcode,
    searchCatalogVariants,
  }),
  ...forRight('catalog.manage', { loadProductEditor, saveProductForm }),
  ...forRight('inventory.view', {
    loadCountableGoods,
    loadInventoryList,
    loadTransferableGoods,
    loadVariantStockCard,
  }),
  ...forRight('inventory.adjust', { postStockAdjustment }),
};
