import { currentLocationIdOrNull } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';

interface OutletRow extends Row<'locations'> {
  /** The outlet in which this device works. */
  isDevice: boolean;
}

/** Every outlet and warehouse with all that is known of it, the main one first and closed ones last. */
export function listOutletRows({ database }: RequestContext): OutletRow[] {
  const current = currentLocationIdOrNull(database);
  return database
    .selectAll<Row<'locations'>>(
      'SELECT * FROM locations WHERE deleted_at IS NULL ORDER BY is_default DESC, active DESC, name',
    )
    .map((row) => ({ ...row, isDevice: row.id === current }));
}
