import * as v from 'valibot';
import { addressToVisit } from '../../src/core/business-info.ts';
import { readJsonObject } from '../../src/core/json.ts';
import type { Row, TableName } from '../../src/core/schema/contract.ts';
import type { Queries } from '../database/database.ts';
import { hasSyncingDevice } from '../sync/devices.ts';
import { knownTimeZone } from '../time-zone.ts';

/** What the page of an order is made of, as the shop's devices have sent it. */
export interface FoundOrder {
  storeId: string;
  /** Someone in the shop will hear what the customer answers, and the page what becomes of the order. */
  isInTouch: boolean;
  order: Row<'service_orders'>;
  /** It has more than a page can show: no lines, decisions and photos then. */
  isTooLong: boolean;
  lines: Row<'service_order_lines'>[];
  /** The oldest first, also those about another price than the line has now, as for the shop's devices. */
  approvals: Row<'service_order_approvals'>[];
  /** Those that the shop lets its customers see. */
  photos: Row<'service_order_photos'>[];
  customer: Row<'customers'> | undefined;
  shop: Pick<Row<'business_profile'>, 'name' | 'address' | 'phone' | 'timezone'> & {
    /** Its prices don't hold the tax yet. */
    addsTax: boolean;
  };
  /** Customers with a workshop of their own may hear of the app. */
  invites: boolean;
}

interface LogEntry {
  table: TableName;
  /** Null for what a page has no room for. */
  data: object | null;
}

/**
 * A line takes 1 kB, as does a decision. No shop's order comes near to this, with its photos, its customer and the shop. Who
 * sends more must not keep the server busy with it.
 */
const mostEntries = 800;
const mostBytes = 400_000;

/** First the shop and the customer, then what belongs to the order: all of it, or nothing. */
const readEntries = `
  SELECT table_name AS "table", CASE WHEN upto <= ${mostBytes} AND entries <= ${mostEntries} THEN data END AS data FROM (
    SELECT *, $5 + sum(coalesce(bytes, 0)) OVER (ORDER BY is_own) AS upto, count(*) OVER (PARTITION BY is_own) AS entries
    FROM (
      (SELECT false AS is_own, table_name, row_id, data, bytes FROM changes
       WHERE store_id = $1 AND table_name = 'business_profile' AND data IS NOT NULL LIMIT 1)
      UNION ALL
      SELECT false, found.* FROM unnest($3::text[], $4::text[]) AS named (in_table, id), LATERAL (
        SELECT table_name, row_id, data, bytes FROM changes
        WHERE store_id = $1 AND table_name = in_table AND row_id = named.id LIMIT 1
      ) found WHERE data IS NOT NULL
      UNION ALL
      (SELECT true, table_name, row_id, data, bytes FROM changes
       WHERE store_id = $1 AND data->>'order_id' = $2
         AND table_name IN ('service_order_lines', 'service_order_approvals', 'service_order_photos')
       LIMIT ${mostEntries + 1})
    ) found
  ) sized
  WHERE table_name <> 'service_order_photos'
    OR EXISTS (SELECT 1 FROM photos WHERE store_id = $1 AND kind = 'workshop' AND id = row_id)`;

/**
 * Null for a code that leads to no order. A shop that has turned sync on anew has left its old store here: the newest counts.
 * But whoever has the link can put another order under its code, in a store of their own. Only the shop knows the order's id,
 * so two ids under one code lead nowhere, rather than to a page on which a stranger asks for money.
 */
export async function findOrder(queries: Queries, trackCode: string): Promise<FoundOrder | null> {
  const { query } = queries;
  // Postgres refuses the character 0, which anybody can type into an address.
  if (trackCode.includes('\0')) return null;
  const [found] = await query<{ storeId: string; order: FoundOrder['order']; bytes: number }>(
    `SELECT store_id AS "storeId", data AS order, coalesce(bytes, 0) AS bytes FROM (
       SELECT * FROM changes WHERE table_name = 'service_orders' AND data->>'track_code' = $1 ORDER BY seq DESC LIMIT 1
     ) newest WHERE NOT EXISTS (
       SELECT 1 FROM changes WHERE table_name = 'service_orders' AND data->>'track_code' = $1 AND row_id <> newest.row_id
     )`,
    [trackCode],
  );
  if (!found) return null;
  const { storeId, order, bytes } = found;
  const named: [table: TableName, id: string | null][] = [
    ['customers', order.customer_id],
    ['locations', order.location_id],
    ['settings', 'workshop'],
    ['settings', 'invite'],
  ];
  const entries = await query<LogEntry>(readEntries, [
    ...[storeId, order.id],
    ...[named.map(([table]) => table), named.map(([, id]) => id ?? null), bytes],
  ]);
  const rowsOf = <Name extends TableName>(name: Name) =>
    entries.flatMap(({ table, data }) => (table === name && data ? [data as Row<Name>] : []));
  const live = <Kept extends { deleted_at: string | null }>(rows: Kept[]) =>
    rows.filter(({ deleted_at }) => !deleted_at);
  const setting = (key: string) => rowsOf('settings').find((row) => row.key === key)?.value_json;

  const [business] = rowsOf('business_profile');
  const [outlet] = rowsOf('locations');
  const { photosOnLink } = readJsonObject(setting('workshop'), photosShape) ?? {};
  return {
    storeId,
    isInTouch: await hasSyncingDevice(queries, storeId),
    order,
    isTooLong: entries.some(({ data }) => !data),
    lines: rowsOf('service_order_lines').sort((a, b) => (a.created_at + a.id < b.created_at + b.id ? -1 : 1)),
    approvals: rowsOf('service_order_approvals').sort((a, b) => (a.at + a.id < b.at + b.id ? -1 : 1)),
    photos: photosOnLink ? live(rowsOf('service_order_photos')).filter(isShown) : [],
    customer: rowsOf('customers')[0],
    shop: {
      name: business?.name ?? '',
      address: addressToVisit(outlet, business),
      phone: outlet?.phone ?? business?.phone ?? null,
      timezone: knownTimeZone(outlet?.timezone ?? business?.timezone),
      addsTax: business !== undefined && business.tax_rate_bps > 0 && !business.tax_inclusive,
    },
    invites: readJsonObject(setting('invite'), inviteShape)?.show ?? true,
  };
}

const photosShape = v.object({ photosOnLink: v.fallback(v.boolean(), true) });
const inviteShape = v.object({ show: v.fallback(v.boolean(), true) });

const isShown = ({ kind }: Row<'service_order_photos'>): boolean => kind === 'INTAKE' || kind === 'CHECK';
