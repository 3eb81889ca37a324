import { beforeEach, expect, test } from 'vitest';
import { insertRow } from '../core/database/rows.ts';
import { currentLocationId } from '../core/location.ts';
import { catchAllVariantId } from '../service_orders/catch-all-variants.ts';
import { saveWorkshopSettings } from '../store/workshop-settings.ts';
import { lineInput } from '../testing/test-intakes.ts';
import { addGoods, addProduct, addService, withVariants } from '../testing/test-products.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import type { PickedLine } from './picked-line.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

const stamps = { created_at: '', updated_at: '' };
const addWork = (name: string, variants: Record<string, number>) =>
  addProduct(
    store,
    withVariants(
      Object.entries(variants).map(([variant, sellPrice]) => ({ name: variant, sellPrice })),
      { name, itemType: 'SERVICE' },
    ),
  ).variantIds as [string, string];
const switchOff = (variant_id: string) => {
  const location_id = currentLocationId(store.database);
  const id = `${variant_id}:${location_id}`;
  insertRow(store.database, 'outlet_services', { id, variant_id, location_id, available: false, ...stamps });
};
const pick = (vehicleType: string, search = '') => store.call.workshop.loadLinePicker({ vehicleType, search });

test('a vehicle is offered the work that the outlet does on its kind, and all parts', async () => {
  addWork('Ganti oli', { Motor: 20_000, 'Mobil kecil': 50_000 });
  const [, smallCars] = addWork('Balancing', { Motor: 10_000, 'mobil kecil ': 60_000 });
  const [motorcycles] = addWork('Rantai', { Motor: 15_000, 'Mobil kecil': 1 });
  switchOff(smallCars);
  switchOff(motorcycles);
  catchAllVariantId(store.database, 'SERVICE');
  addGoods(store, { name: 'Oli mesin', sellPrice: 45_000 });
  const offered = async (type: string) => (await pick(type)).services.map(({ label, price }) => [label, price]);
  expect(await offered('MOTOR')).toEqual([
    ['Balancing - Motor', 10_000],
    ['Ganti oli - Motor', 20_000],
  ]);
  expect(await offered('CAR_SMALL')).toEqual([
    ['Ganti oli - Mobil kecil', 50_000],
    ['Rantai - Mobil kecil', 1],
  ]);
  // Nobody set a price for large cars: they get what others get, where that is offered, and no price for motorcycles.
  expect(await offered('CAR_BIG')).toEqual(await offered('CAR_SMALL'));
  expect(await offered('OTHER')).toEqual(await offered('MOTOR'));
  addWork('Rantai keteng', { Motor: 90_000 });
  expect(await offered('CAR_BIG')).toHaveLength(2);
  expect((await pick('CAR_BIG')).withoutPrice).toEqual(['Rantai keteng']);
  expect((await pick('OTHER')).withoutPrice).toEqual([]);
  const { services, parts } = await pick('MOTOR', ' OLI ');
  expect([...services.map(({ itemName }) => itemName), ...parts.map(({ name }) => name)]).toEqual([
    'Ganti oli',
    'Oli mesin',
  ]);
});

test('the part whose whole code was typed comes first, and others follow as far as they are wanted', async () => {
  for (const [name, sku] of [
    ['Busi 10', null],
    ['Busi 100', '7'],
    ['Lampu', '10'],
  ] as const)
    addGoods(store, { name, sku });
  const offered = async (limit: number) => {
    const { parts, hasMoreParts } = await store.call.workshop.loadLinePicker({
      vehicleType: 'MOTOR',
      search: '10',
      limit,
    });
    return [...parts.map(({ name }) => name), hasMoreParts];
  };
  expect(await offered(2)).toEqual(['Lampu', 'Busi 10', true]);
  expect(await offered(3)).toEqual(['Lampu', 'Busi 10', 'Busi 100', false]);
});

test('what was picked for another kind of vehicle follows this one', async () => {
  const [forMotorcycles, forCars] = addWork('Servis rem', { Motor: 35_000, 'Mobil kecil': 150_000 });
  const [premium] = addWork('Cuci', { Premium: 50_000, Biasa: 20_000 });
  const [chain] = addWork('Setel rantai', { Motor: 15_000 });
  const pads = addGoods(store, { name: 'Kampas', sellPrice: 80_000 });
  const partOf = { package_variant_id: forCars, part_variant_id: pads, ...stamps };
  insertRow(store.database, 'service_package_parts', { id: 'p', qty_milli: 1000, ...partOf });
  const picked = (variantId: string, price: number): PickedLine => ({
    line: lineInput({ variantId, staffUserId: 'agus' }),
    isPart: false,
    price,
  });
  const lines = [picked(forMotorcycles, 35_000), picked(premium, 50_000)];
  const onType = (given: PickedLine[], type: string) => store.call.workshop.linesForVehicle(given, type);
  const onCar = await onType(lines, 'CAR_SMALL');
  expect(onCar.map(({ line, price }) => [line.variantId, line.staffUserId, price])).toEqual([
    [forCars, 'agus', 150_000],
    [pads, null, 80_000],
    [premium, 'agus', 50_000],
  ]);
  expect(await onType(onCar, 'CAR_SMALL')).toEqual(onCar);
  expect((await onType(onCar, 'MOTOR')).map(({ price }) => price)).toEqual([35_000, 50_000]);
  // Nobody has said what that costs for a car.
  expect(await onType([picked(chain, 15_000)], 'CAR_SMALL')).toMatchObject([
    { line: { variantId: null, description: 'Setel rantai', needsPrice: true, staffUserId: 'agus' }, price: 0 },
  ]);
});

test('what was picked costs what the catalogue asks when it is saved', async () => {
  const service = addService(store, 'Paket hemat', 100_000);
  const oil = addGoods(store, { name: 'Oli', sellPrice: 50_000 });
  const partOf = { package_variant_id: service, part_variant_id: oil, ...stamps };
  insertRow(store.database, 'service_package_parts', { id: 'p', qty_milli: 1000, ...partOf });
  const alone = { line: lineInput({ variantId: oil, unitPrice: null }), isPart: true, price: 50_000 };
  const picked = [...(await store.call.workshop.expandServicePackage(service)), alone];
  store.database.execute('UPDATE item_variants SET sell_price = iif(id = ?, 0, 105000)', [oil]);
  const now = await store.call.workshop.linesForVehicle(picked, 'MOTOR');
  expect(now.map(({ price, line }) => [price, line.unitPrice])).toEqual([
    [105_000, 105_000],
    [0, 0],
    [0, null],
  ]);
});

test('a package brings its parts, and one with a fixed price costs no more than that', async () => {
  const service = addService(store, 'Paket hemat', 100_000);
  const oil = addGoods(store, { name: 'Oli', sellPrice: 50_000 });
  const partOf = { package_variant_id: service, part_variant_id: oil, ...stamps };
  insertRow(store.database, 'service_package_parts', { id: 'p', qty_milli: 800, ...partOf });
  const offered = async () => (await pick('MOTOR')).packages;
  expect(await offered()).toMatchObject([{ label: 'Paket hemat', partCount: 1, price: 140_000 }]);
  expect((await pick('MOTOR')).services).toEqual([]);
  const prices = async () => (await store.call.workshop.expandServicePackage(service)).map(({ price }) => price);
  expect(await prices()).toEqual([100_000, 50_000]);
  saveWorkshopSettings(store.context, { fixedPricePackages: [service] });
  expect(await prices()).toEqual([60_000, 50_000]);
  expect(await offered()).toMatchObject([{ price: 100_000 }]);
  const lines = (await store.call.workshop.expandServicePackage(service)).map(({ line }) => line);
  expect(lines).toMatchObject([
    { variantId: service, qtyMilli: 1000, packageVariantId: service, packageName: 'Paket hemat' },
    { variantId: oil, qtyMilli: 800, packageVariantId: service },
  ]);
});

test('a part that lies there can be added on the spot, by who may add goods', async () => {
  const add = (costPrice = 0) =>
    store.call.workshop.createPartFromOrder({ name: 'Busi', sellPrice: 15_000, costPrice });
  expect(await add(9000)).toMatchObject({ name: 'Busi', sellPrice: 15_000, costPrice: 9000, unitCode: 'pcs' });
  const oil = { name: 'Oli', sellPrice: 50_000, costPrice: 0, unitCode: 'l' } as const;
  expect(await store.call.workshop.createPartFromOrder(oil)).toMatchObject({ unitCode: 'l', isFractional: true });
  workAs(store, addStaff(store, 'Dewi', 'CASHIER'));
  await expect(add()).rejects.toThrow('Membuat part baru memerlukan hak Pemilik / Admin / Supervisor');
  expect((await pick('MOTOR')).mayCreatePart).toBe(false);
});
