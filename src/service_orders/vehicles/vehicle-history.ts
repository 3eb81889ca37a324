import { hasPermission } from '../../core/access.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import type { StampProgress } from '../../core/stamp-progress.ts';
import { shownPhone } from '../../customers/customer-view.ts';
import { staffNames } from '../../staff/staff-names.ts';
import { totalsOfOrders } from '../bill/estimate-bill.ts';
import { allAnswers, latestApprovalsByLine } from '../line-approvals.ts';
import { linesOfOrders, type ServiceOrder } from '../order-records.ts';
import { carWashStampProgress, isFreeWash } from '../other-trades/free-wash.ts';
import { mechanicOfLine } from '../take-on-work.ts';
import { getVehicle, type Vehicle } from './vehicle-records.ts';

export interface VehicleHistory {
  vehicle: Pick<Vehicle, 'id' | 'plate' | 'type' | 'brand' | 'model' | 'color' | 'note'>;
  owner: VehicleOwner | null;
  /** The last ones, the newest first. */
  visits: VehicleVisit[];
  /** Of all there ever were: those that weren't cancelled, those that ended, and what they brought in. */
  visitCount: number;
  pickedUpCount: number;
  /** Null for those who see no prices, as are the sums of each visit. */
  totalPaid: number | null;
  washCard: StampProgress;
}

type VehicleOwner = Pick<Row<'customers'>, 'id' | 'name' | 'phone'>;

export interface VehicleVisit {
  id: string;
  number: string;
  status: string;
  receivedAt: string;
  /** Who brought it then. */
  customerName: string | null;
  /** As the order's own page says it. */
  total: number | null;
  /** What was paid and not given back. */
  paid: number | null;
  /** Everything that stands on the order and wasn't declined, in words. */
  services: string;
  mechanics: string[];
  isFreeWash: boolean;
}

/** What was last done to a vehicle, and what all its visits come to. */
export function vehicleServiceHistory(context: RequestContext, vehicleId: string, limit = 100): VehicleHistory {
  const { database } = context;
  const vehicle = getVehicle(database, vehicleId);
  const owner = database.selectOne<VehicleOwner>('SELECT id, name, phone FROM customers WHERE id = ?', [
    vehicle.customer_id,
  ]);
  const visits = visitsOf(context, vehicleId, limit);
  const { totalPaid, ...counts } = visitTotals(database, vehicleId);
  const seesPrices = hasPermission(context, 'sales.checkout');
  return {
    vehicle,
    owner: owner && { ...owner, phone: shownPhone(context, owner.phone) },
    visits: seesPrices ? visits : visits.map((visit) => ({ ...visit, total: null, paid: null })),
    ...counts,
    totalPaid: seesPrices ? totalPaid : null,
    washCard: carWashStampProgress(database, vehicleId),
  };
}

const paidSql = `(SELECT coalesce(sum(grand_total - refunded_total), 0) FROM sales
  WHERE status = 'COMPLETED' AND id IN (o.sale_id, o.prepaid_sale_id))`;
const isOfVehicleSql = "json_extract(o.details_json, '$.vehicleId') = ?";

const visitTotals = (database: AppDatabase, vehicleId: string) =>
  database.selectOne(
    `SELECT count(*) FILTER (WHERE status <> 'CANCELLED') AS visitCount,
       count(*) FILTER (WHERE status = 'PICKED_UP') AS pickedUpCount, coalesce(sum(${paidSql}), 0) AS totalPaid
     FROM service_orders o WHERE ${isOfVehicleSql}`,
    [vehicleId],
  ) as { visitCount: number; pickedUpCount: number; totalPaid: number };

type PricedVisit = VehicleVisit & { paid: number };
type VisitRow = ServiceOrder & { customer_name: string | null; paid: number };

function visitsOf(context: RequestContext, vehicleId: string, limit: number): PricedVisit[] {
  const { database } = context;
  const orders = database.selectAll<VisitRow>(
    `SELECT o.*, c.name AS customer_name, ${paidSql} AS paid
     FROM service_orders o LEFT JOIN customers c ON c.id = o.customer_id
     WHERE ${isOfVehicleSql} ORDER BY o.received_at DESC, o.id DESC LIMIT ?`,
    [vehicleId, limit],
  );
  const ids = orders.map(({ id }) => id);
  const linesOf = linesOfOrders(database, ids);
  const latest = latestApprovalsByLine(allAnswers(database, ids));
  const totals = totalsOfOrders(context, ids);
  const staff = staffNames(database);
  return orders.map((order) => {
    const lines = (linesOf.get(order.id) ?? []).filter(({ id }) => latest.get(id)?.decision !== 'DECLINED');
    const mechanics = lines.flatMap((line) => staff.get(mechanicOfLine(line, order.assignee_user_id) ?? '') ?? []);
    return {
      id: order.id,
      number: order.number,
      status: order.status,
      receivedAt: order.received_at,
      customerName: order.customer_name,
      total: totals.get(order.id) ?? null,
      paid: order.paid,
      services: lines.map(({ description }) => description).join(', '),
      mechanics: [...new Set(mechanics)],
      isFreeWash: isFreeWash(order),
    };
  });
}
