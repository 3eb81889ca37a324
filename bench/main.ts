import sqlite3InitModule from '@sqlite.org/sqlite-wasm';
import { startServices } from '../src/app/start-up.ts';
import { currentBusinessDate } from '../src/cash/cash-settings.ts';
import { loadDailyDrawerScreen, loadDrawerToday } from '../src/cash/drawer-screens.ts';
import { listCashAccounts } from '../src/cash/cash-accounts.ts';
import { findVariantByCode, searchCatalogVariants } from '../src/catalog/catalog-search.ts';
import { loadInventoryList } from '../src/catalog/inventory-list.ts';
import { quoteCart } from '../src/catalog/pricing/quote-cart.ts';
import { loadVariantStockCard } from '../src/catalog/stock-card.ts';
import { openDatabase } from '../src/core/database/open.ts';
import { appIdentity } from '../src/core/identity.ts';
import { requireRequestContext } from '../src/core/request-context.ts';
import { schemaContract } from '../src/core/schema/contract.ts';
import { writeSetting } from '../src/core/settings.ts';
import { loadUserSession } from '../src/core/session.ts';
import { loadCustomerPicker } from '../src/customers/customer-picker.ts';
import { loadCashierCatalog } from '../src/pos/cashier-catalog.ts';
import { postSale } from '../src/pos/post-sale.ts';
import { loadSaleDetail } from '../src/sales/sale-detail.ts';
import { loadTransactions } from '../src/sales/transaction-list.ts';
import { createStore } from '../src/store/create-store.ts';
import { MemoryPhotoFiles } from '../src/testing/memory-photo-files.ts';
import { type Timing, timeBareSql, timeReads, timeWrites } from './measure.ts';
import { fillOldStore } from './old-store.ts';

const sqlite = await sqlite3InitModule();
const connection = new sqlite.oo1.DB(':memory:');
const contract = schemaContract(appIdentity.app);

const began = performance.now();
// Indexes and triggers come last: without them the rows are written in a fraction of the time.
const tables = contract.tables.map(({ indexes: _indexes, syncKey: _syncKey, ...table }) => table);
const empty = openDatabase(sqlite, connection, { ...contract, marker: 'rows only', tables });
const owner = { name: 'Ani', phone: null, username: 'ani', pin: '1234' };
const ownerId = createStore(empty, { name: 'Bengkel Maju', address: null, phone: null }, owner, 'no hash');
writeSetting(empty, 'cash', { mode: 'NO_SHIFT' });
fillOldStore(empty, currentBusinessDate(empty));
const platform = { info: {}, photoFiles: new MemoryPhotoFiles(), sendRequest: () => Promise.reject(new Error('offline')) };
const openStore = () => startServices(openDatabase(sqlite, connection, contract), platform, 'https://server.test');
const services = openStore();
const { database } = services;
services.session = loadUserSession(database, ownerId);
const context = requireRequestContext(services);
console.log(`built in ${((performance.now() - began) / 1000).toFixed(0)} s`);

const show = (name: string, { median, worst }: Timing, target = '') =>
  console.log(`${name.padEnd(50)}${median.toFixed(1).padStart(9)}${worst.toFixed(1).padStart(9)}${target.padStart(9)}`);

const words = ['oli', 'kampas beat', 'vario', 'busi', '12', 'SKU-77', 'tipe 1', 'xyz', 'a', 'Rantai Satria 9'];
const word = (round: number) => words[round % words.length] as string;
const variantIds = database.selectAll<{ id: string }>('SELECT id FROM item_variants').map(({ id }) => id);
const variantOf = (n: number) => variantIds[(n * 7919) % variantIds.length] as string;
const cart = (lines: number, round: number) => Array.from({ length: lines }, (_, i) => ({ key: `${i}`, variantId: variantOf(round * 50 + i), qtyMilli: 1000 }));

show('open', timeReads(openStore));
for (const w of words) { const t = performance.now(); loadCashierCatalog(context, { search: w, categoryId: null, limit: 100 }); const u = performance.now(); searchCatalogVariants(context, { query: w, limit: 100 }); console.log(w, (u - t).toFixed(1), (performance.now() - u).toFixed(1)); }
show('cashier search', timeReads((r) => loadCashierCatalog(context, { search: word(r), categoryId: null, limit: 100 })));
show('cashier all', timeReads((r) => loadCashierCatalog(context, { search: '', categoryId: null, limit: 100 })));
show('cashier all 3000', timeReads((r) => loadCashierCatalog(context, { search: '', categoryId: null, limit: 3000 })));
show('catalog search', timeReads((r) => searchCatalogVariants(context, { query: word(r), limit: 100 })));
show('inventory search', timeReads((r) => loadInventoryList(context, { search: word(r), lowStockOnly: false, limit: 100 })));
show('inventory all', timeReads((r) => loadInventoryList(context, { search: '', lowStockOnly: false, limit: 100 })));
show('scan', timeReads((r) => findVariantByCode(context, `${8990000000000 + r * 11}`)));
show('scan none', timeReads((r) => findVariantByCode(context, `77${r * 11}`)));
show('stock card', timeReads((r) => loadVariantStockCard(context, variantOf(r))));
const customerWords = ['budi', 'siti sa', '0812100', 'M00000077', 'zzz', ''];
show('customer picker', timeReads((r) => loadCustomerPicker(context, customerWords[r % 6] as string)));
show('transactions month', timeReads(() => loadTransactions(context, 'month', '')));
show('transactions week', timeReads(() => loadTransactions(context, 'week', '')));
show('transactions month search', timeReads((r) => loadTransactions(context, 'month', customerWords[r % 5] as string)));
const saleIds = database.selectAll<{ id: string }>('SELECT id FROM sales ORDER BY at DESC LIMIT 100').map(({ id }) => id);
show('sale detail', timeReads((r) => loadSaleDetail(context, saleIds[r] as string)));
show('quote 50', timeReads((r) => quoteCart(context, { lines: cart(50, r) })));
show('drawer today', timeReads((r) => r > 5 ? 0 : loadDrawerToday(context)));
show('drawer screen', timeReads((r) => r > 5 ? 0 : loadDailyDrawerScreen(context)));
show('cash accounts', timeReads((r) => listCashAccounts(context)));

const sell = (lines: number) => (round: number) =>
  postSale(context, { lines: cart(lines, round), payments: [{ method: 'CASH', amount: lines * 50_000 }], idempotencyKey: `bench-${round}`, allowPayLater: false });
show('first sale of the day', timeWrites(database, (r) => r > 7 ? 0 : sell(1)(r)));
sell(1)(-1);
for (const lines of [1, 10, 50]) {
  show(`sale ${lines}`, timeWrites(database, sell(lines)));
  show(`sale ${lines} bare`, timeBareSql(database, sell(lines)));
}
