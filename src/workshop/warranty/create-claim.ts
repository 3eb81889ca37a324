import { findRow } from '../../core/database/rows.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import { invalidError, notFoundError } from '../../core/errors.ts';
import { uuidV7 } from '../../core/ids.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { billableServiceOrderLines } from '../../service_orders/bill/billable-lines.ts';
import { isWorkshopKind } from '../../service_orders/order-kinds.ts';
import { getServiceOrderRow, type OrderLine, type ServiceOrder } from '../../service_orders/order-records.ts';
import { getVehicle } from '../../service_orders/vehicles/vehicle-records.ts';
import { workshopDetails } from '../../service_orders/workshop-details.ts';
import { insertServiceOrder } from '../create-order.ts';
import { plainLine } from '../picked-line.ts';
import { type ClaimDetails, checkClaim } from './check-claim.ts';
import { claimBlocker } from './claimable-lines.ts';
import { requireClaimable } from './claimed-pieces.ts';

export interface WarrantyClaim {
  vehicleId: string;
  /** Lines of one earlier order. */
  lineIds: readonly string[];
  /** How much of a line, where that isn't all of it. */
  qtyMilli?: Readonly<Record<string, number>>;
  /** What the customer complains about. */
  problem: string;
  odometer: number | null;
  /** Why the odometer shows less than last time. */
  odometerReset?: string | null;
}

const noClaim: Omit<ClaimDetails, 'problem'> = {
  serial: null,
  productName: null,
  variantId: null,
  purchaseDate: null,
  saleNumber: null,
  saleId: null,
  vehicleId: null,
  plate: null,
  claimLineIds: [],
  odometer: null,
};

/** The vehicle comes back with work that is under warranty: an order that does the same again, for nothing. */
export function createWarrantyClaim(
  context: RequestContext,
  claim: WarrantyClaim,
): Pick<ServiceOrder, 'id' | 'number'> {
  const { vehicleId, odometer, odometerReset = null } = claim;
  const lineIds = [...new Set(claim.lineIds)];
  if (lineIds.length === 0) throw invalidError('Pilih item yang diklaim');
  const details = checkClaim({ ...noClaim, vehicleId, odometer, problem: claim.problem, claimLineIds: lineIds });
  const { database } = context;
  const claimedOf = (lineId: string, soldMilli: number): number => {
    const qtyMilli = claim.qtyMilli?.[lineId];
    return qtyMilli === undefined ? soldMilli : requireClaimable(qtyMilli, soldMilli);
  };
  return runInTransaction(database, () => {
    const { plate, type: vehicleType, customer_id } = getVehicle(database, vehicleId);
    const { order, lines } = claimedLines(context, vehicleId, lineIds, odometer);
    const sale = findRow(database, 'sales', order.sale_id ?? '');
    const { id, number } = insertServiceOrder(context, {
      id: uuidV7(),
      kind: 'WARRANTY',
      customerId: customer_id ?? order.customer_id,
      details: {
        ...details,
        saleNumber: sale?.number ?? null,
        saleId: order.sale_id,
        plate,
        vehicleType,
        odometerReset,
      },
      lines: lines.map(({ id: lineId, variant_id, description, qty_milli }) => ({
        ...plainLine,
        variantId: variant_id,
        description,
        qtyMilli: claimedOf(lineId, qty_milli),
        unitPrice: 0,
      })),
      trusted: true,
    });
    return { id, number };
  });
}

export interface ProductClaim
  extends Pick<ClaimDetails, 'problem'>,
    Partial<Pick<ClaimDetails, 'serial' | 'productName' | 'variantId' | 'purchaseDate' | 'saleNumber' | 'saleId'>> {
  customerId: string;
}

/** A customer brings back a product, without the vehicle that it was for: an order that mends or replaces it for nothing. */
export function createProductClaim(
  context: RequestContext,
  { customerId, ...claim }: ProductClaim,
): Pick<ServiceOrder, 'id' | 'number'> {
  const details = { ...checkClaim({ ...noClaim, ...claim }) };
  const { serial, productName, variantId } = details;
  const product = { ...plainLine, variantId, description: productName ?? `Nomor seri ${serial}`, unitPrice: 0 };
  return runInTransaction(context.database, () => {
    const order = { id: uuidV7(), kind: 'WARRANTY', customerId, details, lines: [product], trusted: true } as const;
    const { id, number } = insertServiceOrder(context, order);
    return { id, number };
  });
}

/** The lines in the order in which they were chosen, when all of them can be claimed. */
function claimedLines(
  { database }: RequestContext,
  vehicleId: string,
  lineIds: readonly string[],
  odometer: number | null,
): { order: ServiceOrder; lines: OrderLine[] } {
  const found = database.selectAll<OrderLine>(
    'SELECT * FROM service_order_lines WHERE id IN (SELECT value FROM json_each(?))',
    [JSON.stringify(lineIds)],
  );
  const [first] = found;
  if (!first || found.length < lineIds.length) throw notFoundError('Item yang diklaim');
  if (found.some(({ order_id }) => order_id !== first.order_id)) {
    throw invalidError('Klaim garansi hanya untuk item dari satu nota');
  }
  const order = getServiceOrderRow(database, first.order_id);
  const isServed = isWorkshopKind(order.kind) && order.status === 'PICKED_UP';
  if (!isServed || workshopDetails(order).vehicleId !== vehicleId) {
    throw invalidError('Item ini bukan dari servis kendaraan ini yang sudah diambil');
  }
  const { lines: billed } = billableServiceOrderLines(database, order);
  const blockReasonOf = claimBlocker(database, billed, odometer);
  for (const line of found) {
    if (!billed.some(({ id }) => id === line.id)) throw invalidError(`"${line.description}" tidak ditagih di nota ini`);
    const reason = blockReasonOf(line);
    if (reason !== null) throw invalidError(`${line.description}: ${reason}`);
  }
  return { order, lines: found.sort((a, b) => lineIds.indexOf(a.id) - lineIds.indexOf(b.id)) };
}
