/*
 * Random edits of what a store sells and shows, written as steps that take a store and a source of
 * random numbers. Product edits load the editor's form, override some fields and save the whole
 * form, so the other fields go back as they were loaded. Steps that need existing goods or
 * services draw them with `some`, which fails with a not-found error where there are none.
 */
import { usualMapAnswers } from '../../directory/new-store-on-map.ts';
import { oneOf } from '../seeded-random.ts';
import { addGoods } from '../test-products.ts';
import { some, thousands, type Work } from './work.ts';

/** What the workshop offers. */
export const catalogueWork: readonly Work[] = [
  function sellNewGoods(store, random) {
    return addGoods(store, {
      name: `Barang ${random(1000)}`,
      sellPrice: thousands(random, 50),
      // Some forget it, until they change the price.
      costPrice: random(2) * thousands(random, 9),
      initialStockMilli: thousands(random, 20),
    });
  },
  async function changeGoods(store, random) {
    const { form } = await store.call.catalog.loadProductEditor(some(store, random, 'items').id, false);
    // A form without a cost price gets one of 1000 to 9000 here, and one that has a cost keeps it.
    const costPrice = form.costPrice || String(thousands(random, 9));
    const change = oneOf(random, [{ sellPrice: String(thousands(random, 50)) }, { name: `Barang ${random(1000)}` }]);
    return store.call.catalog.saveProductForm({ ...form, costPrice, ...change });
  },
  async function changeSet({ database, call }, random) {
    // The set is found by its fixed name, so a store that has one edits it again. Without one the
    // id is null and the editor starts a new set.
    const known = database.selectOne<{ id: string }>("SELECT id FROM items WHERE name = 'Paket'");
    const { form } = await call.catalog.loadProductEditor(known?.id ?? null, true);
    const parts = database.selectAll<{ id: string }>(
      "SELECT v.id FROM item_variants v JOIN items i ON i.id = item_id WHERE i.item_type = 'STOCKED_GOOD' ORDER BY v.id",
    );
    // Takes the first one or two goods in id order, each with a quantity of 1 to 3: a draw of 1
    // and then 0 and 2 gives two parts, with quantities 1 and 3.
    const components = parts
      .slice(0, 1 + random(2))
      .map(({ id }) => ({ componentVariantId: id, label: '', unitCode: 'pcs', qty: `${1 + random(3)}` }));
    return call.catalog.saveProductForm({ ...form, name: 'Paket', sellPrice: '60000', components });
  },
  function changeServicePackage(store, random) {
    const isOfType = (type: string) => `item_id IN (SELECT id FROM items WHERE item_type = '${type}')`;
    const service = some(store, random, 'item_variants', isOfType('SERVICE')).id;
    const part = some(store, random, 'item_variants', isOfType('STOCKED_GOOD')).id;
    const parts = [{ variantId: part, qtyMilli: thousands(random, 3) }];
    return store.call.priceList.savePackageParts(service, { parts, isFixedPrice: false });
  },
  function showPrices(store, random) {
    const items = [1, 2, 3].map(() => some(store, random, 'items').id);
    return store.call.directory.setPublicPriceItems(items);
  },
  function goOnMap({ call }, random) {
    return call.directory.putNewStoreOnMap({
      ...usualMapAnswers(oneOf(random, ['MOTOR', 'CAR'])),
      location: { text: `-6.9${random(100)}, 107.6`, gps: null },
    });
  },
];
