/*
 * Fills an empty workshop's database with five years of made-up trade, using one SQL script
 * instead of the app's own functions. A temporary list of numbers supplies the rows, and
 * arithmetic on the row number decides names, days, amounts and links, so the same date gives the
 * same store again. Ids are computed from row numbers too, which lets one table refer to another
 * without looking anything up. The counts below are tied to each other through that arithmetic.
 */
import type { AppDatabase } from '../src/core/database/database.ts';
import type { DayKey } from '../src/core/dates.ts';

/**
 * Product i is also the parent of variants i, i + 10,000 and i + 20,000.
 */
const products = 10_000;
/**
 * Must be a multiple of `products`, so that each product has equally many. Variant 12,345 belongs
 * to product 12,345 % 10,000 = 2,345, is called 'Tipe 1' and isn't the default; the first 10,000
 * are.
 */
const variants = 30_000;
const customers = 50_000;
/**
 * Also the length of the list of numbers, so no other count may be larger, or its rows would be
 * cut off there. Sale i falls on day i * 1800 / 200,000 in whole numbers, which is about 111 sales
 * a day.
 */
const sales = 200_000;
/**
 * Day 0 is 1,800 days ago and day 1,799 is yesterday. A day starts at 01:00 UTC and its sales
 * spread over the next 600 minutes: sale 100,050 falls on day 900, 270 minutes after the start, at
 * 05:30. The shifts close at 12:00, after the last of them.
 */
const days = 1800;

/** A row id that looks and sorts like a real one: of the table with this letter, number `row`. */
const id = (table: string, row: string): string => `printf('%08x-0000-7000-${table.repeat(4)}-%012x', ${row}, ${row})`;

/**
 * Builds nested iif() calls from the last word to the first, which choose a word by the remainder
 * of the row. The brackets keep a row such as `i / 10` in one piece. Words are split at spaces and
 * put between single quotes as they are, so they can't contain an apostrophe.
 */
const pick = (words: string, row: string): string =>
  words.split(' ').reduceRight((rest, word, index, { length }) => `iif((${row}) % ${length} = ${index}, '${word}', ${rest})`, "''");

/**
 * Product 25 becomes 'Lampu Supra 25': 25 % 10 = 5 picks the goods, and 25 / 10 = 2 the vehicle.
 * Dividing by 10, the number of words here, lets each of the goods meet each vehicle.
 */
const goods = 'Oli Busi Ban Aki Rantai Lampu Filter Kampas Bearing Kabel';
const vehicles = 'Beat Vario Supra Mio Jupiter Scoopy Avanza Xenia Brio Innova Satria';
/**
 * The 13 names change with each customer and the families after every 13, so a pair comes back
 * after 143 customers. The number at the end keeps the full names apart.
 */
const names = 'Budi Siti Agus Dewi Eko Rina Joko Wati Hendra Yuli Bambang Lestari Dedi';
const families = 'Santoso Wijaya Rahayu Hidayat Saputra Nugroho Susanti Setiawan Purnama Kusuma Halim';

/** A sale has two or three lines of 50,000 each; one in twenty is paid later, three by transfer, the others in cash. */
const lines = '(2 + (i % 20 < 7))';

/**
 * Writes five busy years into an empty workshop. In the first one its cashiers had shifts. Nobody has sold anything
 * today yet, so yesterday's drawer is still open.
 */
export function fillOldStore(database: AppDatabase, today: DayKey): void {
  database.execute(`
    PRAGMA foreign_keys = OFF;
    BEGIN;
    CREATE TEMP TABLE numbers AS
      WITH RECURSIVE n(i) AS (SELECT 0 UNION ALL SELECT i + 1 FROM n WHERE i + 1 < ${sales}) SELECT i FROM n;
    CREATE TEMP TABLE days (day INTEGER PRIMARY KEY, date, shift_id, start);
    INSERT INTO days SELECT i, date('${today}', (i - ${days}) || ' days'), ${id('d', 'i')}, NULL FROM numbers WHERE i < ${days};
    UPDATE days SET start = date || 'T01:00:00.000Z';
    CREATE TEMP TABLE here AS SELECT
      (SELECT id FROM users) AS user_id,
      (SELECT id FROM locations) AS location_id,
      (SELECT id FROM units WHERE code = 'pcs') AS unit_id,
      (SELECT id FROM cash_accounts WHERE type = 'CASH_DRAWER') AS drawer_id,
      (SELECT id FROM cash_accounts WHERE type = 'BANK') AS bank_id,
      start FROM days LIMIT 1;

    INSERT INTO items (id, name, category_id, unit_id, created_at, updated_at)
      SELECT ${id('a', 'i')}, ${pick(goods, 'i')} || ' ' || ${pick(vehicles, 'i / 10')} || ' ' || i,
        (SELECT id FROM categories WHERE rowid = i % 6 + 1), unit_id, start, start
      FROM numbers, here WHERE i < ${products};
    INSERT INTO item_variants (id, item_id, name, sku, barcode, cost_price, sell_price, is_default, created_at, updated_at)
      SELECT ${id('b', 'i')}, ${id('a', `i % ${products}`)}, 'Tipe ' || i / ${products}, 'SKU-' || i, 8990000000000 + i,
        30000, 50000, i < ${products}, start, start
      FROM numbers, here WHERE i < ${variants};
    INSERT INTO stock_levels (variant_id, location_id, on_hand_milli, avg_cost, updated_at)
      SELECT id, location_id, 100000, 30000, start FROM item_variants, here;
    INSERT INTO stock_movements
        (id, at, variant_id, location_id, type, qty_milli, unit_cost, balance_after_milli, created_at)
      SELECT ${id('c', 'i')}, start, ${id('b', 'i')}, location_id, 'INITIAL', 100000, 30000, 100000, start
      FROM numbers, here WHERE i < ${variants};
    INSERT INTO customers (id, name, phone, member_no, created_at, updated_at)
      SELECT ${id('e', 'i')}, ${pick(names, 'i')} || ' ' || ${pick(families, 'i / 13')} || ' ' || i,
        '0812' || (10000000 + i), printf('M%08d', i), start, start
      FROM numbers, here WHERE i < ${customers};

    INSERT INTO shifts (id, number, user_id, location_id, status, opened_at, closed_at, note, created_at, updated_at)
      SELECT shift_id, iif(day < 365, 'SFT-', 'LACI-') || replace(date, '-', ''), user_id, location_id,
        iif(day = ${days - 1}, 'OPEN', 'CLOSED'), days.start,
        iif(day = ${days - 1}, NULL, date || 'T12:00:00.000Z'), iif(day < 365, NULL, 'Laci harian otomatis'),
        days.start, days.start
      FROM days, here;
    INSERT INTO cash_movements (id, shift_id, at, type, amount, reason, user_id, created_at)
      SELECT ${id('f', 'day')}, shift_id, days.start, 'OUT', 20000, 'Beli makan siang', user_id, days.start FROM days, here;

    CREATE TEMP TABLE sold AS
      SELECT i, ${id('1', 'i')} AS id, 'INV-' || replace(date, '-', '') || printf('-%06d', i) AS number, shift_id,
        strftime('%Y-%m-%dT%H:%M:%fZ', days.start, (i * ${days} % ${sales} * 600 / ${sales}) || ' minutes') AS at,
        50000 * ${lines} AS total, iif(i % 20 = 0, 'LATER', iif(i % 20 < 4, 'TRANSFER', 'CASH')) AS method
      FROM numbers JOIN days ON day = i * ${days} / ${sales};
    INSERT INTO sales (id, number, at, shift_id, user_id, customer_id, location_id, status, payment_status, subtotal,
        grand_total, paid_total, due_amount, cost_total, idempotency_key, created_at, updated_at)
      SELECT id, number, at, shift_id, user_id, iif(i % 4 = 0, ${id('e', `i * 7 % ${customers}`)}, NULL), location_id,
        iif(i % 97 = 1, 'VOIDED', 'COMPLETED'), iif(method = 'LATER', 'UNPAID', 'PAID'), total, total,
        iif(method = 'LATER', 0, total), iif(method = 'LATER', total, 0), total * 0.6, id, at, at
      FROM sold, here;
    CREATE TEMP TABLE sold_lines AS
      SELECT sold.id AS sale_id, at, i * 3 + line AS row, (i * 3 + line) * 7919 % ${variants} AS variant
      FROM sold JOIN (SELECT i AS line FROM numbers LIMIT 3) ON line < ${lines};
    INSERT INTO sale_items (id, sale_id, variant_id, item_type, name_snapshot, qty_milli, base_price, unit_price, net,
        total, cost_snapshot)
      SELECT ${id('2', 'row')}, sale_id, ${id('b', 'variant')}, 'STOCKED_GOOD', 'Barang ' || variant, 1000, 50000, 50000,
        50000, 50000, 30000
      FROM sold_lines;
    INSERT INTO stock_movements (id, at, variant_id, location_id, type, qty_milli, unit_cost, balance_after_milli,
        ref_type, ref_id, user_id, created_at)
      SELECT ${id('3', 'row')}, at, ${id('b', 'variant')}, location_id, 'SALE', -1000, 30000, 100000, 'sale', sale_id,
        user_id, at
      FROM sold_lines, here;
    INSERT INTO payments (id, sale_id, at, method, amount, shift_id, created_at)
      SELECT ${id('4', 'i')}, id, at, method, total, shift_id, at FROM sold WHERE method <> 'LATER';
    INSERT INTO account_transactions
        (id, account_id, at, direction, amount, category, ref_type, ref_id, note, user_id, created_at)
      SELECT ${id('5', 'i')}, iif(method = 'CASH', drawer_id, bank_id), at, 'IN', total, 'SALE', 'sale', id, number,
        user_id, at
      FROM sold, here WHERE method <> 'LATER';
    INSERT INTO receivables (id, number, customer_id, sale_id, at, amount, paid_amount, status, created_at, updated_at)
      SELECT ${id('6', 'i')}, 'AR-' || i, ${id('e', `i * 7 % ${customers}`)}, id, at, total, total, 'PAID', at, at
      FROM sold WHERE method = 'LATER';
    INSERT INTO receivable_payments (id, receivable_id, at, amount, account_id, user_id, created_at)
      SELECT ${id('7', 'i')}, ${id('6', 'i')}, at, total, drawer_id, user_id, at FROM sold, here WHERE method = 'LATER';
    INSERT INTO refunds (id, number, sale_id, at, user_id, reason, total, shift_id, created_at)
      SELECT ${id('8', 'i')}, 'RTR-' || i, id, at, user_id, 'Salah beli', 50000, shift_id, at
      FROM sold, here WHERE i % 100 = 7;
    INSERT INTO refund_items (id, refund_id, sale_item_id, variant_id, qty_milli, amount)
      SELECT ${id('9', 'i')}, ${id('8', 'i')}, ${id('2', 'i * 3')}, ${id('b', `i * 3 * 7919 % ${variants}`)}, 1000, 50000
      FROM sold WHERE i % 100 = 7;
    INSERT INTO audit_logs (id, at, user_id, action, entity, entity_id, after_json, location_id)
      SELECT ${id('0', 'i')}, at, user_id, 'CREATE', 'sales', id, json_object('number', number, 'grandTotal', total),
        location_id
      FROM sold, here;

    DROP TABLE sold_lines;
    DROP TABLE sold;
    DROP TABLE here;
    DROP TABLE days;
    DROP TABLE numbers;
    COMMIT;
    PRAGMA foreign_keys = ON;
  `);
}
