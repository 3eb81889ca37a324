import { allowedLocationIds, hasPermission, locationFilterSql } from '../core/access.ts';
import { allOf, type SqlPart } from '../core/database/sql-part.ts';
import type { LocationRecord } from '../core/outlets.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { TableName } from '../core/schema/contract.ts';
import { isoUtc } from '../core/time.ts';
import { accessibleOutlets } from './outlet-access.ts';
import { staffToChoose } from './staff-names.ts';

export interface ActivityFilter {
  /** Today alone is 1. */
  days: 1 | 7 | 30;
  /** Null for everybody. */
  userId: string | null;
  /** Null for all outlets. */
  locationId: string | null;
  loginsOnly: boolean;
}

export interface ActivitySearch extends ActivityFilter {
  /** How many entries the screen wants by now. */
  limit: number;
}

export interface ActivityEntry {
  id: string;
  at: string;
  action: string;
  entity: string;
  /** What it is about, as that is called today: who was erased stays erased. */
  subject: string | null;
  /** Of a price that was changed, what it was and is. */
  priceBefore: number | null;
  priceAfter: number | null;
  note: string | null;
  deviceCode: string | null;
  /** Null when the app itself acted. */
  userName: string | null;
  /** Whose PIN allowed it, where that was somebody else's. */
  approverName: string | null;
  locationName: string | null;
}

interface ActivityLog {
  /** The newest first. */
  entries: ActivityEntry[];
  /** How many there are in all. */
  count: number;
  staff: { id: string; name: string }[];
  outlets: LocationRecord[];
}

/** Who did what, with what the screen offers to filter by. */
export function loadActivityLog(context: RequestContext, search: ActivitySearch): ActivityLog {
  const { database } = context;
  const { sql, params } = matchingActivity(context, search);
  const entries = database.selectAll<ActivityEntry & { entityId: string | null }>(
    `SELECT a.id, a.at, a.action, a.entity, ${readableNoteSql} AS note,
       iif(a.entity = 'loyalty_ledger', a.after_json ->> 'customerId', a.entity_id) AS entityId,
       iif(a.action = 'PRICE_CHANGE', a.before_json ->> 'sellPrice', NULL) AS priceBefore,
       iif(a.action = 'PRICE_CHANGE', a.after_json ->> 'sellPrice', NULL) AS priceAfter, a.device_code AS deviceCode,
         u.name AS userName, l.name AS locationName,
         (SELECT name FROM users WHERE id = a.after_json ->> 'approvedBy' AND id IS NOT a.user_id) AS approverName
       FROM audit_logs a LEFT JOIN users u ON u.id = a.user_id LEFT JOIN locations l ON l.id = a.location_id
       WHERE ${sql} ORDER BY a.at DESC, a.rowid DESC LIMIT ?`,
    [...params, search.limit],
  );
  return {
    entries: entries.map(({ entityId, ...entry }) => ({
      ...entry,
      subject: subjectOf(context, entry.entity, entityId),
    })),
    ...(database.selectOne(`SELECT count(*) AS count FROM audit_logs a WHERE ${sql}`, params) as { count: number }),
    staff: staffToChoose(database),
    outlets: accessibleOutlets(context),
  };
}

const numberIn = (table: TableName) => `SELECT number AS name FROM ${table} WHERE id = ?`;
const nameIn = (table: TableName) => `SELECT name FROM ${table} WHERE id = ?`;
const variantName =
  "SELECT trim(i.name || ' ' || v.name) AS name FROM item_variants v JOIN items i ON i.id = v.item_id WHERE v.id = ?";

/** How that is called by whose id an entry goes. */
const subjects: Readonly<Partial<Record<string, string>>> = {
  sales: numberIn('sales'),
  refunds: numberIn('refunds'),
  service_orders: numberIn('service_orders'),
  receivables: numberIn('receivables'),
  payables: numberIn('payables'),
  expenses: numberIn('expenses'),
  goods_receipts: numberIn('goods_receipts'),
  commission_payouts: numberIn('commission_payouts'),
  stock_opnames: numberIn('stock_opnames'),
  stock_transfers: numberIn('stock_transfers'),
  items: nameIn('items'),
  item_variants: variantName,
  stock_levels: variantName,
  item_components: variantName,
  service_package_parts: variantName,
  users: nameIn('users'),
  roles: nameIn('roles'),
  locations: nameIn('locations'),
  suppliers: nameIn('suppliers'),
  vehicles: 'SELECT plate AS name FROM vehicles WHERE id = ?',
  customers: nameIn('customers'),
  customer_credits: nameIn('customers'),
  loyalty_ledger: nameIn('customers'),
};

function subjectOf(context: RequestContext, entity: string, id: string | null): string | null {
  const sql = subjects[entity];
  if (!sql || id === null || (sql === subjects.customers && !hasPermission(context, 'customers.view'))) return null;
  return context.database.selectOne<{ name: string | null }>(sql, [id])?.name ?? null;
}

/** Who allowed a discount stands in its note by their id. */
const readableNoteSql =
  'coalesce((SELECT replace(a.note, someone.id, someone.name) FROM users someone WHERE instr(a.note, someone.id) > 0), a.note)';

/** The condition on the entries "a". */
function matchingActivity(
  { database, session }: RequestContext,
  { days, userId, locationId, loginsOnly }: ActivityFilter,
): SqlPart {
  const now = new Date();
  const from = new Date(now.getFullYear(), now.getMonth(), now.getDate() - (days - 1));
  // Another device's clock may run a little ahead.
  const to = new Date(now.getTime() + 60_000);
  return allOf(
    { sql: 'a.at >= ? AND a.at <= ?', params: [isoUtc(from), isoUtc(to)] },
    locationFilterSql('a.location_id', allowedLocationIds(database, session.userId)),
    userId === null ? null : { sql: 'a.user_id = ?', params: [userId] },
    locationFilterSql('a.location_id', locationId),
    loginsOnly ? { sql: "a.action IN ('LOGIN', 'LOGOUT', 'LOCK', 'UNLOCK')", params: [] } : null,
  );
}
