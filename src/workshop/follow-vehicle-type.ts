import type { SupervisorApproval } from '../core/approval.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { groupBy } from '../core/group-by.ts';
import type { RequestContext } from '../core/request-context.ts';
import { sumOf } from '../core/sum-of.ts';
import { billableServiceOrderLines } from '../service_orders/bill/billable-lines.ts';
import { changeOrderLines } from '../service_orders/change-order-lines.ts';
import { cataloguePrice, type OrderLineInput } from '../service_orders/order-line-input.ts';
import { type OrderLine, type ServiceOrder, serviceOrderLines } from '../service_orders/order-records.ts';
import { changeVehicle } from '../service_orders/vehicles/change-vehicle.ts';
import { workForVehicle } from './line-picker.ts';
import { forSameMechanic } from './picked-line.ts';

/**
 * The vehicle of an order turns out to be of another kind. It is known as that from now on, and its work costs what it
 * does there, with the parts that come with it there: the customer is asked about it once more.
 */
export function followVehicleType(
  context: RequestContext,
  order: ServiceOrder,
  vehicle: { vehicleId: string | null; vehicleType: string },
  approval: SupervisorApproval | null,
): void {
  const { database } = context;
  const { vehicleId, vehicleType } = vehicle;
  if (vehicleId) changeVehicle(context, vehicleId, { type: vehicleType });
  const workInPlaceOf = workForVehicle(context, vehicleType);
  const { declined } = billableServiceOrderLines(database, order).summary;
  const isWanted = ({ id }: OrderLine) => !declined.includes(id);
  const lines = serviceOrderLines(database, order.id);
  const works = lines.filter((line) => isWanted(line) && isWork(line));
  const add: OrderLineInput[] = [];
  const change: ({ id: string } & Partial<OrderLineInput>)[] = [];
  const remove: string[] = [];
  for (const [former, sameWorks] of groupBy(works, ({ variant_id }) => String(variant_id))) {
    const parts = lines.filter((line) => line.package_variant_id === former && !isWork(line));
    // What is free, as on a claim, is so for every vehicle.
    const isFree = [...sameWorks, ...parts].every(({ unit_price }) => unit_price === 0);
    const fitting = isFree ? null : workInPlaceOf(former);
    if (!fitting) continue;
    const withParts = withoutSecondHalves(sameWorks);
    for (const work of sameWorks) {
      for (const { line: wanted, isPart } of fitting) {
        if (isPart && !withParts.includes(work)) continue;
        const known = isPart ? takeFirst(parts, ({ variant_id }) => variant_id === wanted.variantId) : work;
        const { packageVariantId, packageName } = wanted;
        if (!known) add.push({ ...wanted, staffUserId: work.staff_user_id });
        // Who brings their own oil does so for a car, too.
        else if (!isWanted(known)) change.push({ id: known.id, packageVariantId, packageName });
        else {
          const qtyMilli = isPart ? wanted.qtyMilli : known.qty_milli;
          const gift = isGift(database, known) && { unitPrice: 0, needsPrice: false };
          change.push({ id: known.id, ...forSameMechanic(wanted), qtyMilli, ...gift });
        }
      }
    }
    remove.push(...parts.filter(isWanted).map(({ id }) => id));
  }
  // Also what was agreed to goes with its package, as the customer is asked about the new one.
  changeOrderLines(context, order.id, { add, change, remove }, approval, { trusted: true });
}

/** Not a part that comes with some. */
const isWork = ({ variant_id, package_variant_id }: OrderLine): boolean =>
  variant_id !== null && (package_variant_id ?? variant_id) === variant_id;

/** Mechanics who share some work have a part of one each: there are as many works as these make up. */
function withoutSecondHalves(works: readonly OrderLine[]): OrderLine[] {
  const shared = works.filter(({ qty_milli }) => qty_milli < 1000);
  const count = Math.max(1, Math.floor(sumOf(shared.map(({ qty_milli }) => qty_milli)) / 1000));
  const surplus = shared.slice(count);
  return works.filter((work) => !surplus.includes(work));
}

/** Somebody has decided that it costs nothing. The work of a package does so, too, where its parts take the whole price. */
const isGift = (database: AppDatabase, { variant_id, package_variant_id, unit_price }: OrderLine): boolean =>
  variant_id !== null &&
  unit_price === 0 &&
  cataloguePrice(database, { variantId: variant_id, packageVariantId: package_variant_id }) !== 0;

function takeFirst<Value>(values: Value[], isWanted: (value: Value) => boolean): Value | undefined {
  const index = values.findIndex(isWanted);
  return index < 0 ? undefined : values.splice(index, 1)[0];
}
