import type { AppDatabase } from '../src/core/database/database.ts';
import type { DayKey } from '../src/core/dates.ts';

/** How much a workshop has stored. Each product has three variants. */
export interface Past {
  days: number;
  products: number;
  customers: number;
  sales: number;
  vehicles: number;
  /** The last 300 are still in the workshop. */
  orders: number;
}

/** An id that looks and sorts like a real one: that of a row in the table with this letter. */
const id = (table: string, row: string): string => `printf('%08x-0000-7000-${table.repeat(4)}-%012x', ${row}, ${row})`;

const wordOf = (words: readonly string[], row: string): string =>
  `('${JSON.stringify(words)}' ->> ((${row}) % ${words.length}))`;

const goods = 'Oli Busi Ban Aki Rantai Lampu Filter Kampas Bearing Kabel'.split(' ');
const models = 'Beat Vario Supra Mio Jupiter Scoopy Avanza Xenia Brio Innova Satria'.split(' ');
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
  const variants = 3 * products;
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

    -- Each with a service and two parts; the customer was asked about half of them. Most vehicles should have come again.
    INSERT INTO vehicles (id, plate_key, plate, type, model, customer_id, next_service_date, next_service_km, created_at,
        updated_at)
      SELECT ${id('g', 'n')}, 'B' || (1000 + n) || 'XYZ', 'B ' || (1000 + n) || ' XYZ', 'MOTOR', ${wordOf(models, 'n')},
        ${id('e', `n % ${customers}`)}, date('${today}', (n % 500 - 440) || ' days'), 2 * n, opened, opened
      FROM numbers, shop WHERE n < ${vehicles};
    CREATE TEMP TABLE visits AS
      SELECT n, ${id('h', 'n')} AS id, n % ${vehicles} AS vehicle, n >= ${orders - 300} AS is_open,
        strftime('%Y-%m-%dT%H:%M:%fZ', start, (n % 600) || ' minutes') AS at
      FROM numbers JOIN days ON day = n * ${days} / ${orders} WHERE n < ${orders};
    INSERT INTO service_orders (id, number, kind, customer_id, location_id, status, received_at, promised_at, picked_up_at,
        details_json, estimate_total, sale_id, user_id, created_at, updated_at)
      SELECT visits.id, 'WO-' || n, 'WORKSHOP', ${id('e', `vehicle % ${customers}`)}, location_id,
        iif(is_open, ${wordOf(['RECEIVED', 'APPROVED', 'IN_PROGRESS', 'WAITING_PARTS', 'READY'], 'n')}, 'PICKED_UP'), at, at,
        iif(is_open, NULL, at),
        json_object('vehicleId', ${id('g', 'vehicle')}, 'plate', 'B ' || (1000 + vehicle) || ' XYZ', 'vehicleType', 'MOTOR',
          'model', ${wordOf(models, 'vehicle')}, 'odometer', 1000 + n, 'complaint', 'Servis rutin, rem bunyi'),
        150000, iif(is_open, NULL, ${id('0', `n * ${sales} / ${orders}`)}), user_id, at, at
      FROM visits, shop;
    INSERT INTO service_order_lines
        (id, order_id, variant_id, description, qty_milli, unit_price, staff_user_id, created_at, updated_at)
      SELECT ${id('i', '3 * visits.n + line.n')}, id, iif(line.n = 0, NULL, ${id('c', `(3 * visits.n + line.n) % ${variants}`)}),
        iif(line.n = 0, 'Servis ringan', 'Part ' || line.n), 1000, 50000, user_id, at, at
      FROM visits, shop JOIN (SELECT n FROM numbers LIMIT 3) line;
    INSERT INTO service_order_approvals
        (id, order_id, line_id, decision, channel, at, created_at, updated_at)
      SELECT ${id('j', '3 * visits.n + line.n')}, id, ${id('i', '3 * visits.n + line.n')}, 'APPROVED', 'IN_STORE', at, at, at
      FROM visits JOIN (SELECT n FROM numbers LIMIT 3) line WHERE visits.n % 2 = 0;
    INSERT INTO service_order_events (id, order_id, at, status, note, user_id)
      SELECT ${id('k', '3 * visits.n + step.n')}, id, strftime('%Y-%m-%dT%H:%M:%fZ', at, (45 * step.n) || ' minutes'),
        ${wordOf(['RECEIVED', 'IN_PROGRESS', 'READY'], 'step.n')}, NULL, user_id
      FROM visits, shop JOIN (SELECT n FROM numbers LIMIT 3) step;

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
