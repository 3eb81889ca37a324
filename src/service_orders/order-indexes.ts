import { type TextIndex, textIndexSchema } from '../core/database/text-index.ts';

const detail = (key: string) => `json_extract(o.details_json, '$.${key}')`;

/**
 * What people look for an order by, with the order as "o" and its customer as "c". Plates are also found without their
 * blanks.
 */
export const orderWordsSql = `concat_ws(' ', o.number, c.name, c.phone, ${detail('plate')}, replace(${detail('plate')}, ' ', ''),
  ${['brand', 'model', 'color', 'complaint', 'problem', 'productName', 'serial'].map(detail).join(', ')})`;

export const orderTexts: TextIndex = {
  name: 'order_texts',
  table: 'service_orders',
  texts: `SELECT o.rowid AS row, ${orderWordsSql} AS words FROM service_orders o LEFT JOIN customers c ON c.id = o.customer_id`,
  sources: {
    service_orders: { columns: ['number', 'customer_id', 'details_json'], rows: 'NEW.rowid' },
    customers: {
      columns: ['name', 'phone'],
      rows: 'SELECT rowid FROM service_orders WHERE customer_id = NEW.id',
    },
  },
};

export const odometerSql = "json_extract(details_json, '$.odometer')";

/** A visit that tells how far the vehicle had gone. SQLite finds their index by exactly these words. */
export const showedOdometerSql = `kind = 'WORKSHOP' AND status <> 'CANCELLED' AND ${odometerSql} IS NOT NULL`;

/** Let a workshop with 100,000 orders list and search them without a pause. */
export const orderIndexes = `
  CREATE INDEX IF NOT EXISTS service_orders_newest_idx ON service_orders (received_at, number);
  CREATE INDEX IF NOT EXISTS service_orders_any_kind_idx ON service_orders (status);
  CREATE INDEX IF NOT EXISTS service_orders_sale_idx ON service_orders (sale_id) WHERE sale_id IS NOT NULL;
  CREATE INDEX IF NOT EXISTS service_orders_prepaid_idx ON service_orders (prepaid_sale_id) WHERE prepaid_sale_id IS NOT NULL;
  CREATE INDEX IF NOT EXISTS service_order_lines_ordered_part_idx ON service_order_lines (variant_id) WHERE special_order = 1 AND part_arrived_at IS NULL;
  CREATE INDEX IF NOT EXISTS service_order_lines_owed_part_idx ON service_order_lines (order_id, part_arrived_at) WHERE part_owed = 1;
  CREATE INDEX IF NOT EXISTS service_orders_odometer_idx ON service_orders (json_extract(details_json, '$.vehicleId'), received_at, ${odometerSql}) WHERE ${showedOdometerSql};
  CREATE INDEX IF NOT EXISTS sales_of_orders_idx ON sales (at) WHERE service_order_id IS NOT NULL AND status = 'COMPLETED';
  CREATE INDEX IF NOT EXISTS sales_by_order_idx ON sales (service_order_id) WHERE service_order_id IS NOT NULL AND status = 'COMPLETED';
  CREATE INDEX IF NOT EXISTS customer_credits_order_idx ON customer_credits (ref_id) WHERE ref_type = 'service_order';
  CREATE INDEX IF NOT EXISTS customer_credits_deposit_idx ON customer_credits (at, ref_id, customer_id) WHERE ref_type = 'service_order';
  DROP TABLE IF EXISTS service_order_texts; -- Held no products that came back under warranty.
  ${textIndexSchema(orderTexts)}
`;

/** Let an order find what its customer declined, and the home menu the answers that came through a link. */
export const approvalIndexes = `
  CREATE INDEX IF NOT EXISTS service_order_declined_idx ON service_order_approvals (order_id, line_id) WHERE decision = 'DECLINED';
  CREATE INDEX IF NOT EXISTS service_order_approvals_link_idx ON service_order_approvals (at) WHERE channel = 'LINK';
`;
