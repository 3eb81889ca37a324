/*
 * Writes a made-up past of any size into a workshop that was just set up: goods, customers, sales,
 * vehicles and workshop orders. The Past gives the counts, and one SQL script derives all rows
 * from a temporary list of numbers, so the same counts and date give the same store. Ids are
 * computed from row numbers, which lets sales, orders and their lines refer to each other without
 * a search. Only plates need the app's own code, which is lent to SQLite as two functions before
 * the script runs.
 */
import type { AppDatabase } from '../src/core/database/database.ts';
import type { DayKey } from '../src/core/dates.ts';
import { plateKey } from '../src/service_orders/vehicles/plates.ts';
import { vehicleIdFromPlate } from '../src/service_orders/vehicles/vehicle-records.ts';

/** How much a workshop has stored. Each product has three variants. */
export interface Past {
  /**
   * The last of them is yesterday. The first fifth has shifts, the rest a drawer a day: 4 of 20
   * days, or 360 of 1,800. Sale n falls on day n * days / sales and is spread over 600 minutes
   * from 01:00 UTC. With 20 days and 2,000 sales, sale 1,550 is on day 15, five days ago, 300
   * minutes after the start: at 06:00.
   */
  days: number;
  products: number;
  /**
   * They join evenly over all the days, in the order of their numbers. Every fourth sale names one
   * of them, which includes every sale that is paid later, as those are each 20th.
   */
  customers: number;
  /**
   * Must be at least as large as each other count, and as three times the products. The list of
   * numbers has this many rows, and the other tables take theirs from its beginning.
   */
  sales: number;
  /**
   * Orders go round the vehicles, n % vehicles: 1,000 orders for 300 vehicles are three or four
   * visits each. With 300 vehicles or more, the 300 open orders belong to different ones. The next
   * service lies between 440 days ago, for vehicle 0, and 59 days ahead, for vehicle 499, and then
   * starts over.
   */
  vehicles: number;
  /** The last 300 are still in the workshop. */
  orders: number;
}

/** A busy workshop with so many sales, at least 50,000, and an order for every second one. */
export const fiveYears = (sales: number): Past => ({
  days: 1800,
  products: 10_000,
  customers: 50_000,
  sales,
  vehicles: 20_000,
  orders: sales / 2,
});

/** An id that looks and sorts like a real one: that of a row in the table with this letter. */
const id = (table: string, row: string): string => `printf('%08x-0000-7000-${table.repeat(4)}-%012x', ${row}, ${row})`;

/**
 * Gives SQL that takes one word out of a JSON array, as in `('["Oli","Busi"]' ->> ((n) % 2))`.
 * Both outer pairs of brackets are needed: ->> binds tighter than %, and as tightly as ||, so
 * without them a name put together with || would be joined before the word is taken. The array
 * stands between single quotes, so no word may contain an apostrophe.
 */
const wordOf = (words: readonly string[], row: string): string =>
  `('${JSON.stringify(words)}' ->> ((${row}) % ${words.length}))`;

/** "B 1000 XYA", "B 1001 XYA" and so on. */
const plateOf = (row: string): string => `printf('B %d XY%c', 1000 + ${row} % 9000, char(65 + ${row} / 9000))`;

/** What happens to an order, with the note that the app makes of it. */
const steps = [
  ['RECEIVED', 'Order diterima'],
  ['ESTIMATE', 'Diterima → Estimasi'],
  [null, 'Keputusan pelanggan (di tempat): 3 setuju, 0 tolak'],
  ['APPROVED', 'Estimasi → Disetujui'],
  ['IN_PROGRESS', 'Disetujui → Dikerjakan'],
  ['READY', 'Dikerjakan → Siap diambil'],
];

/**
 * Picked by n % 10, while the model changes with n / 10. So product 11 is 'Busi Vario 11', the one
 * that old-phone.ts types into its search. Another order of the words, or another number of them,
 * would rename it.
 */
const goods = 'Oli Busi Ban Aki Rantai Lampu Filter Kampas Bearing Kabel'.split(' ');
/**
 * Serves both the products and the vehicles. A vehicle takes its model straight from its number,
 * so its order and its own row show the same one.
 */
const models = 'Beat Vario Supra Mio Jupiter Scoopy Avanza Xenia Brio Innova Satria'.split(' ');
/**
 * Customer 27 is 'Siti Rahayu 27': 27 % 13 = 1 picks the first name and 27 / 13 = 2 the last. The
 * divisor in writePast() has to stay the number of words here, so that all 143 pairs occur.
 */
const firstNames = 'Budi Siti Agus Dewi Eko Rina Joko Wati Hendra Yuli Bambang Lestari Dedi'.split(' ');
const lastNames = 'Santoso Wijaya Rahayu Hidayat Saputra Nugroho Susanti Setiawan Purnama Kusuma Halim'.split(' ');

/**
 * Fills a workshop that was just set up with all that it would have stored until yesterday. It began with shifts and
 * then kept a drawer a day; nobody has sold anything today, so that of yesterday is still open.
 */
export function writePast(
  database: AppDatabase,
  today: DayKey,
  { days, products, customers, sales, vehicles, orders }: Past,
): void {
  // Variant n belongs to product n / 3 and is its 'Tipe' n % 3; the one with remainder 0 is the
  // default. Number 100 is thus type 1 of product 33. The sale lines and the parts of an order
  // choose their variants modulo this count, so they refer to one that exists.
  const variants = 3 * products;
  const { connection } = database;
  // Must be known to this same connection before the script below calls it. The first argument
  // that SQLite's wrapper hands over is its context, which isn't needed here. Using the app's
  // plateKey() keeps the stored keys equal to those it makes itself.
  connection.createFunction('plate_key', (_, plate) => plateKey(String(plate)));
  // Orders carry this id inside their details_json as well, where no foreign key ties it to the
  // vehicle. Both get it from the same row of `known`, so they agree.
  connection.createFunction('vehicle_id', (_, plate) => vehicleIdFromPlate(String(plate)));
  database.execute(`
    PRAGMA foreign_keys = OFF;
    BEGIN;
    CREATE TEMP TABLE numbers AS
      WITH RECURSIVE count(n) AS (SELECT 0 UNION ALL SELECT n + 1 FROM count WHERE n + 1 < ${sales}) SELECT n FROM count;
    CREATE TEMP TABLE days AS
      SELECT *, date || 'T01:00:00.000Z' AS start FROM (
        SELECT n AS day, date('${today}', (n - ${days}) || ' days') AS date, ${id('a', 'n')} AS shift_id,
          n < ${days / 5} AS has_shift, n = ${days - 1} AS is_yesterday
        FROM numbers WHERE n < ${days});
    CREATE TEMP TABLE shop AS SELECT
      (SELECT id FROM users) AS user_id,
      (SELECT id FROM locations) AS location_id,
      (SELECT id FROM units WHERE code = 'pcs') AS unit_id,
      (SELECT id FROM cash_accounts WHERE type = 'CASH_DRAWER') AS drawer_id,
      (SELECT id FROM cash_accounts WHERE type = 'BANK') AS bank_id,
      (SELECT start FROM days) AS opened;

    INSERT INTO items (id, name, category_id, unit_id, created_at, updated_at)
      SELECT ${id('b', 'n')}, ${wordOf(goods, 'n')} || ' ' || ${wordOf(models, 'n / 10')} || ' ' || n,
        (SELECT id FROM categories WHERE rowid = n % 6 + 1), unit_id, opened, opened
      FROM numbers, shop WHERE n < ${products};
    INSERT INTO item_variants
        (id, item_id, name, sku, barcode, cost_price, sell_price, is_default, created_at, updated_at)
      SELECT ${id('c', 'n')}, ${id('b', 'n / 3')}, 'Tipe ' || n % 3, 'SKU-' || n, 8990000000000 + n, 30000, 50000,
        n % 3 = 0, opened, opened
      FROM numbers, shop WHERE n < ${variants};
    INSERT INTO stock_levels (variant_id, location_id, on_hand_milli, avg_cost, updated_at)
      SELECT id, location_id, 100000, 30000, opened FROM item_variants, shop;
    INSERT INTO stock_movements
        (id, at, variant_id, location_id, type, qty_milli, unit_cost, balance_after_milli, created_at)
      SELECT ${id('d', 'n')}, opened, ${id('c', 'n')}, location_id, 'INITIAL', 100000, 30000, 100000, opened
      FROM numbers, shop WHERE n < ${variants};
    INSERT INTO customers (id, name, phone, member_no, created_at, updated_at)
      SELECT ${id('e', 'n')}, ${wordOf(firstNames, 'n')} || ' ' || ${wordOf(lastNames, 'n / 13')} || ' ' || n,
        '0812' || (10000000 + n), printf('M%08d', n), start, start
      FROM numbers JOIN days ON day = n * ${days} / ${customers} WHERE n < ${customers};

    INSERT INTO shifts (id, number, user_id, location_id, status, opened_at, closed_at, note, created_at, updated_at)
      SELECT shift_id, iif(has_shift, 'SFT-', 'LACI-') || replace(date, '-', ''), user_id, location_id,
        iif(is_yesterday, 'OPEN', 'CLOSED'), start, iif(is_yesterday, NULL, date || 'T12:00:00.000Z'),
        iif(has_shift, NULL, 'Laci harian otomatis'), start, start
      FROM days, shop;
    INSERT INTO cash_movements (id, shift_id, at, type, amount, reason, user_id, created_at)
      SELECT ${id('f', 'day')}, shift_id, start, 'OUT', 20000, 'Beli makan siang', user_id, start FROM days, shop;

    -- Two or three lines of 50,000 each. One sale in twenty is paid later, three by transfer, the others in cash.
    CREATE TEMP TABLE sold AS
      SELECT n, ${id('0', 'n')} AS id, 'INV-' || replace(date, '-', '') || printf('-%06d', n) AS number, shift_id,
        strftime('%Y-%m-%dT%H:%M:%fZ', start, (n * ${days} % ${sales} * 600 / ${sales}) || ' minutes') AS at,
        2 + (n % 20 < 7) AS line_count, 50000 * (2 + (n % 20 < 7)) AS total,
        iif(n % 20 = 0, 'LATER', iif(n % 20 < 4, 'TRANSFER', 'CASH')) AS method,
        ${id('e', `n * 7 % ${customers}`)} AS buyer
      FROM numbers JOIN days ON day = n * ${days} / ${sales};
    CREATE TEMP TABLE sold_lines AS
      SELECT sold.id AS sale_id, at, 3 * sold.n + line.n AS n,
        ${id('c', `(3 * sold.n + line.n) * 7919 % ${variants}`)} AS variant_id
      FROM sold JOIN (SELECT n FROM numbers LIMIT 3) line ON line.n < line_count;

    INSERT INTO sales (id, number, at, shift_id, user_id, customer_id, location_id, status, payment_status, subtotal,
        grand_total, paid_total, due_amount, cost_total, idempotency_key, created_at, updated_at)
      SELECT id, number, at, shift_id, user_id, iif(n % 4 = 0, buyer, NULL), location_id,
        iif(n % 97 = 1, 'VOIDED', 'COMPLETED'), iif(method = 'LATER', 'UNPAID', 'PAID'), total, total,
        iif(method = 'LATER', 0, total), iif(method = 'LATER', total, 0), 30000 * line_count, id, at, at
      FROM sold, shop;
    INSERT INTO sale_items
        (id, sale_id, variant_id, item_type, name_snapshot, qty_milli, base_price, unit_price, net, total, cost_snapshot,
        staff_user_id)
      SELECT ${id('1', 'n')}, sale_id, variant_id, 'STOCKED_GOOD', 'Barang ' || n, 1000, 50000, 50000, 50000, 50000, 30000,
        user_id
      FROM sold_lines, shop;
    INSERT INTO stock_movements (id, at, variant_id, location_id, type, qty_milli, unit_cost, balance_after_milli,
        ref_type, ref_id, user_id, created_at)
      SELECT ${id('2', 'n')}, at, variant_id, location_id, 'SALE', -1000, 30000, 100000, 'sale', sale_id, user_id, at
      FROM sold_lines, shop;
    INSERT INTO payments (id, sale_id, at, method, amount, shift_id, created_at)
      SELECT ${id('3', 'n')}, id, at, method, total, shift_id, at FROM sold WHERE method <> 'LATER';
    INSERT INTO account_transactions
        (id, account_id, at, direction, amount, category, ref_type, ref_id, note, user_id, created_at)
      SELECT ${id('4', 'n')}, iif(method = 'CASH', drawer_id, bank_id), at, 'IN', total, 'SALE', 'sale', id, number,
        user_id, at
      FROM sold, shop WHERE method <> 'LATER';
    INSERT INTO receivables (id, number, customer_id, sale_id, at, amount, paid_amount, status, created_at, updated_at)
      SELECT ${id('5', 'n')}, 'AR-' || n, buyer, id, at, total, total, 'PAID', at, at FROM sold WHERE method = 'LATER';
    INSERT INTO receivable_payments (id, receivable_id, at, amount, account_id, user_id, created_at)
      SELECT ${id('6', 'n')}, ${id('5', 'n')}, at, total, drawer_id, user_id, at FROM sold, shop WHERE method = 'LATER';
    INSERT INTO refunds (id, number, sale_id, at, user_id, reason, total, shift_id, created_at)
      SELECT ${id('7', 'n')}, 'RTR-' || n, id, at, user_id, 'Salah beli', 50000, shift_id, at
      FROM sold, shop WHERE n % 100 = 7;
    INSERT INTO refund_items (id, refund_id, sale_item_id, variant_id, qty_milli, amount)
      SELECT ${id('8', 'n')}, ${id('7', 'n / 3')}, ${id('1', 'n')}, variant_id, 1000, 50000
      FROM sold_lines WHERE n / 3 % 100 = 7 AND n % 3 = 0;
    INSERT INTO audit_logs (id, at, user_id, action, entity, entity_id, after_json, location_id)
      SELECT ${id('9', 'n')}, at, user_id, 'CREATE', 'sales', id, json_object('number', number, 'grandTotal', total),
        location_id
      FROM sold, shop;

    -- Each with a service and two parts, to which the customer agreed. Most vehicles should have come again.
    CREATE TEMP TABLE known AS
      SELECT n, plate, vehicle_id(plate) AS id, ${wordOf(models, 'n')} AS model, ${id('e', `n % ${customers}`)} AS owner
      FROM (SELECT n, ${plateOf('n')} AS plate FROM numbers WHERE n < ${vehicles});
    CREATE UNIQUE INDEX temp.known_n ON known (n);
    INSERT INTO vehicles (id, plate_key, plate, type, brand, model, year, color, customer_id, odometer, next_service_date,
        next_service_km, created_at, updated_at)
      SELECT id, plate_key(plate), plate, 'MOTOR', 'Honda', model, 2020, 'Hitam', owner, ${1000 + orders},
        date('${today}', (n % 500 - 440) || ' days'), 2 * n, opened, opened
      FROM known, shop;
    CREATE TEMP TABLE visits AS
      SELECT numbers.n, ${id('h', 'numbers.n')} AS id, known.id AS vehicle_id, plate, model, owner,
        numbers.n >= ${orders - 300} AS is_open, strftime('%Y-%m-%dT%H:%M:%fZ', start, (numbers.n % 600) || ' minutes') AS at
      FROM numbers JOIN days ON day = numbers.n * ${days} / ${orders} JOIN known ON known.n = numbers.n % ${vehicles}
      WHERE numbers.n < ${orders};
    INSERT INTO service_orders (id, number, kind, customer_id, location_id, status, received_at, promised_at, picked_up_at,
        details_json, estimate_total, sale_id, user_id, track_code, created_at, updated_at)
      SELECT id, 'WO-' || n, 'WORKSHOP', owner, location_id,
        iif(is_open, ${wordOf(['RECEIVED', 'APPROVED', 'IN_PROGRESS', 'WAITING_PARTS', 'READY'], 'n')}, 'PICKED_UP'), at, at,
        iif(is_open, NULL, at),
        json_object('plate', plate, 'vehicleType', 'MOTOR', 'complaint', 'Servis rutin, rem bunyi', 'estimateRev', 0,
          'vehicleId', vehicle_id, 'brand', 'Honda', 'model', model, 'year', 2020, 'color', 'Hitam', 'vin', NULL,
          'engineNo', NULL, 'odometer', 1000 + n, 'odometerReset', NULL, 'diagnosis', NULL,
          'queueNo', printf('%02d', n % 60 + 1), 'bay', NULL, 'fuel', NULL, 'belongings', NULL, 'estimateSentAt', NULL,
          'approvedVia', NULL, 'nextService', NULL, 'freeService', json('false'), 'untold', json('false'),
          'keepPhotos', json('false')),
        150000, iif(is_open, NULL, ${id('0', `n * ${sales} / ${orders}`)}), user_id, printf('Tr%06x', n), at, at
      FROM visits, shop;
    CREATE TEMP TABLE visit_lines AS
      SELECT 3 * visits.n + line.n AS n, ${id('i', '3 * visits.n + line.n')} AS id, visits.id AS order_id, line.n AS line, at
      FROM visits JOIN (SELECT n FROM numbers LIMIT 3) line;
    INSERT INTO service_order_lines
        (id, order_id, variant_id, description, qty_milli, unit_price, staff_user_id, created_at, updated_at)
      SELECT id, order_id, iif(line = 0, NULL, ${id('c', `n % ${variants}`)}),
        iif(line = 0, 'Servis ringan', 'Kampas rem ' || line), 1000, 50000, user_id, at, at
      FROM visit_lines, shop;
    INSERT INTO service_order_approvals
        (id, order_id, line_id, decision, channel, decided_by_user_id, at, created_at, updated_at)
      SELECT ${id('j', 'n')}, order_id, id, 'APPROVED', 'IN_STORE', user_id, at, at, at FROM visit_lines, shop;
    CREATE TEMP TABLE steps AS
      SELECT key AS n, value ->> 0 AS status, value ->> 1 AS note FROM json_each('${JSON.stringify(steps)}');
    INSERT INTO service_order_events (id, order_id, at, status, note, user_id)
      SELECT ${id('k', `${steps.length} * visits.n + steps.n`)}, id,
        strftime('%Y-%m-%dT%H:%M:%fZ', at, (20 * steps.n) || ' minutes'), status, note, user_id
      FROM visits, shop JOIN steps;
    INSERT INTO audit_logs (id, at, user_id, action, entity, entity_id, after_json, location_id)
      SELECT ${id('l', `${steps.length} * visits.n + steps.n`)}, at, user_id, iif(steps.n = 0, 'CREATE', 'STATUS'),
        'service_orders', id, json_object('status', status), location_id
      FROM visits, shop JOIN steps;

    DROP TABLE steps;
    DROP TABLE visit_lines;
    DROP TABLE known;
    DROP TABLE visits;
    DROP TABLE sold_lines;
    DROP TABLE sold;
    DROP TABLE shop;
    DROP TABLE days;
    DROP TABLE numbers;
    COMMIT;
    PRAGMA foreign_keys = ON;
  `);
}
