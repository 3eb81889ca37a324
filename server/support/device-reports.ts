import { keptDays } from '../../src/core/kept-days.ts';
import type { DeviceReport } from '../../src/core/server-api/support.ts';
import { daysAgo, nowIso } from '../../src/core/time.ts';
import type { DeviceContext } from '../context.ts';

/** Keeps how each device was when it last reported, and which errors it has had lately. */
export async function keepDeviceReport(
  { database, device }: DeviceContext,
  { errors, ...report }: DeviceReport,
): Promise<void> {
  const now = nowIso();
  const { storeId, id } = device;
  await database.transaction(async ({ query }) => {
    await query(
      `INSERT INTO device_reports (store_id, device_id, reported_at, report) VALUES ($1, $2, $3, $4::text::json)
       ON CONFLICT (store_id, device_id) DO UPDATE SET reported_at = excluded.reported_at, report = excluded.report`,
      [storeId, id, now, JSON.stringify(report)],
    );
    for (const { hash, at, count, ...error } of errors) {
      // A clock that runs ahead must not keep an error for longer.
      await query(
        `INSERT INTO device_errors (store_id, device_id, hash, last_at, count, error)
         VALUES ($1, $2, $3, least($4::text, $5::text), $6, $7::text::json)
         ON CONFLICT (store_id, device_id, hash) DO UPDATE
           SET last_at = excluded.last_at, count = device_errors.count + excluded.count, error = excluded.error`,
        [storeId, id, hash, at, now, count, JSON.stringify(error)],
      );
    }
    // Of all stores: one that no longer reports was promised the same.
    await query('DELETE FROM device_errors WHERE last_at < $1', [daysAgo(keptDays.errorSummary)]);
    await query(
      `DELETE FROM device_errors WHERE store_id = $1 AND device_id = $2 AND hash IN (
         SELECT hash FROM device_errors WHERE store_id = $1 AND device_id = $2 ORDER BY last_at DESC OFFSET 500)`,
      [storeId, id],
    );
  });
}
