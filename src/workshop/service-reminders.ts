import { walkInCustomer } from '../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { type DayKey, localDateOf } from '../core/dates.ts';
import { fail, notFoundError } from '../core/errors.ts';
import { groupBy } from '../core/group-by.ts';
import { openStatuses, statusesSql } from '../core/order-statuses.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { odometerSql, showedOdometerSql } from '../service_orders/order-indexes.ts';
import { serviceDueText } from '../service_orders/service-due-text.ts';
import { type Vehicle, wasReminded } from '../service_orders/vehicles/vehicle-records.ts';
import { withRefusedMessage } from '../sync/outgoing-messages.ts';
import {
  type DueStatus,
  dueStatuses,
  estimateKm,
  estimateKmPerDay,
  isLongDue,
  type OdometerReading,
  type Schedule,
  serviceDueStatus,
} from './service-due.ts';

/** A vehicle that should come for service, and what its owner is told about that. */
export interface ServiceReminder {
  vehicleId: string;
  plate: string;
  status: DueStatus;
  /** The day or the distance is still ahead. */
  isAhead: boolean;
  /** "Honda Beat" */
  vehicleText: string;
  ownerName: string | null;
  ownerPhone: string | null;
  /** "12.000 km atau 05/07/2026" */
  due: string;
  advice: string | null;
  estimatedKm: number | null;
  kmPerDay: number | null;
  /** The owner was told of this very date and distance. */
  isSent: boolean;
  /** That message came from this device, and WhatsApp has refused it. */
  isRefused: boolean;
  isLongDue: boolean;
}

interface ReminderSearch {
  /** Also vehicles whose service is far away. */
  includeAll?: boolean;
  limit?: number;
}

interface DueReminders {
  reminders: ServiceReminder[];
  count: number;
}

type Scheduled = Pick<Vehicle, 'id' | 'next_service_date' | 'next_service_km' | 'odometer'>;

/** Nobody's vehicle stands here for longer: somebody has forgotten to close its order. */
const longestStayDays = 60;

/** The vehicles that stand in the workshop, for SQL: they have come. */
function vehiclesHere(database: AppDatabase): string {
  const since = new Date(Date.now() - longestStayDays * 86_400_000).toISOString();
  const { ids } = database.selectOne(
    `SELECT json_group_array(json_extract(details_json, '$.vehicleId')) AS ids FROM service_orders
     WHERE status IN ${statusesSql(openStatuses)} AND received_at >= ? AND json_extract(details_json, '$.vehicleId') IS NOT NULL`,
    [since],
  ) as { ids: string };
  return ids;
}

const isHereSql = 'id IN (SELECT value FROM json_each(?))';

/**
 * What is late comes first, the longest first. Of most vehicles the day has passed long ago: they are only counted, and
 * need no look into their past.
 */
export function dueServiceReminders(
  { database }: Pick<RequestContext, 'database'>,
  { includeAll = false, limit = Number.MAX_SAFE_INTEGER }: ReminderSearch = {},
): DueReminders {
  const today = localDateOf(nowIso());
  const here = vehiclesHere(database);
  const missedDay = 'FROM vehicles WHERE deleted_at IS NULL AND next_service_date < ?';
  const { missedCount } = database.selectOne(
    // Few of them are here: these are counted apart, as it takes long to ask that of each.
    `SELECT count(*) - (SELECT count(*) ${missedDay} AND ${isHereSql}) AS missedCount ${missedDay}`,
    [today, here, today],
  ) as { missedCount: number };
  const missed = database.selectAll<Pick<Vehicle, 'id'>>(
    `SELECT id ${missedDay} AND NOT ${isHereSql} ORDER BY next_service_date LIMIT ?`,
    [today, here, limit],
  );
  const planned = (when: string, params: readonly DayKey[] = []) =>
    database.selectAll<Scheduled>(
      `SELECT id, next_service_date, next_service_km, odometer FROM vehicles
       WHERE deleted_at IS NULL AND ${when} AND NOT ${isHereSql} ORDER BY next_service_date`,
      [...params, here],
    );
  const vehicles = [
    ...planned('next_service_date >= ?', [today]),
    ...planned('next_service_date IS NULL AND next_service_km IS NOT NULL'),
  ];
  const readings = readingsOf(
    database,
    vehicles.map(({ id }) => id),
  );
  const byStatus = groupBy(vehicles, (vehicle) => statusOf(vehicle, readings.get(vehicle.id) ?? [], today));
  const wanted = includeAll ? dueStatuses : dueStatuses.filter((status) => status !== 'OK');
  const others = wanted.flatMap((status) => byStatus.get(status) ?? []);
  const found = [...missed, ...others].slice(0, limit).map(({ id }) => id);
  return { reminders: remindersOf(database, found, today), count: missedCount + others.length };
}

/** How many there are: it takes a look at many past visits, and home tells it each time that it opens. */
export const countDueServices = (database: AppDatabase): number =>
  database.remember('due services', localDateOf(nowIso()), () => dueServiceReminders({ database }, { limit: 0 }).count);

const statusOf = (vehicle: Scheduled, readings: readonly OdometerReading[], today: DayKey): DueStatus =>
  serviceDueStatus(scheduleOf(vehicle, readings, today), today);

function scheduleOf(vehicle: Scheduled, readings: readonly OdometerReading[], today: DayKey): Schedule {
  const { next_service_date, next_service_km, odometer } = vehicle;
  const kmPerDay = estimateKmPerDay(readings);
  const presentKm = estimateKm(readings, today, kmPerDay) ?? odometer;
  return { date: next_service_date, km: next_service_km, presentKm, kmPerDay };
}

/** For one vehicle, however far away its service is. */
export function serviceReminderOf(database: AppDatabase, vehicle: Vehicle): ServiceReminder {
  const [reminder] = remindersOf(database, [vehicle.id], localDateOf(nowIso()));
  return reminder ?? fail(notFoundError('Kendaraan'));
}

/** What each vehicle showed at its last two visits, the older first: by these two it is judged. */
function readingsOf(database: AppDatabase, vehicleIds: readonly string[]): Map<string, OdometerReading[]> {
  const vehicles = database.selectAll<{ id: string; visits: string }>(
    `SELECT v.value AS id, (
       SELECT json_group_array(json_array(at, km) ORDER BY at) FROM (
         SELECT received_at AS at, CAST(${odometerSql} AS INTEGER) AS km FROM service_orders
         WHERE json_extract(details_json, '$.vehicleId') = v.value AND ${showedOdometerSql}
         ORDER BY received_at DESC LIMIT 2)) AS visits
     FROM json_each(?) AS v`,
    [JSON.stringify(vehicleIds)],
  );
  const readings = (visits: string) =>
    (JSON.parse(visits) as [at: string, km: number][]).map(([at, km]) => ({ date: localDateOf(at), km }));
  return new Map(vehicles.map(({ id, visits }) => [id, readings(visits)]));
}

type Told = Vehicle & { owner_name: string | null; owner_phone: string | null };

function remindersOf(database: AppDatabase, ids: readonly string[], today: DayKey): ServiceReminder[] {
  if (ids.length === 0) return [];
  const readings = readingsOf(database, ids);
  const vehicles = database.selectAll<Told>(
    `SELECT v.*, c.name AS owner_name, c.phone AS owner_phone
     FROM vehicles v LEFT JOIN customers c ON c.id = v.customer_id AND c.id <> ? WHERE v.id IN (SELECT value FROM json_each(?))`,
    [walkInCustomer.id, JSON.stringify(ids)],
  );
  const refused = withRefusedMessage(database, ids);
  const vehicleOf = new Map(vehicles.map((vehicle) => [vehicle.id, vehicle]));
  return ids.flatMap((id) => {
    const vehicle = vehicleOf.get(id);
    if (!vehicle) return [];
    const visits = readings.get(id) ?? [];
    const schedule = scheduleOf(vehicle, visits, today);
    const status = serviceDueStatus(schedule, today);
    return {
      vehicleId: id,
      plate: vehicle.plate,
      status,
      isAhead: status !== 'OVERDUE' && vehicle.next_service_date !== today,
      vehicleText: [vehicle.brand, vehicle.model].filter(Boolean).join(' '),
      ownerName: vehicle.owner_name,
      ownerPhone: vehicle.owner_phone,
      due: serviceDueText(vehicle.next_service_date, vehicle.next_service_km),
      advice: vehicle.service_advice,
      estimatedKm: estimateKm(visits, today),
      kmPerDay: estimateKmPerDay(visits),
      isSent: wasReminded(vehicle),
      isRefused: wasReminded(vehicle) && refused.has(id),
      isLongDue: isLongDue(schedule, today),
    };
  });
}
