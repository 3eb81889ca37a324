import { randomBytes } from '@noble/hashes/utils.js';
import * as v from 'valibot';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { orNull } from '../core/json.ts';
import type { RequestContext } from '../core/request-context.ts';
import { readSetting } from '../core/settings.ts';
import { loadSyncSettings, syncEnabled } from '../core/sync-settings.ts';
import { orderKindRules } from './order-kinds.ts';
import type { ServiceOrder } from './order-records.ts';

const letters = 'ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_';

/** What a customer's page is known by; nobody guesses it. Some phones cut a stroke off the end of a link. */
export const newTrackCode = (): string =>
  Array.from(randomBytes(8), (byte, place) => letters[byte % (place === 7 ? 62 : 64)]).join('');

/** The code of an order that customers can follow; made now where an order has none yet. */
export function ensureTrackCode(
  database: AppDatabase,
  { id, kind, track_code }: Pick<ServiceOrder, 'id' | 'kind' | 'track_code'>,
): string | null {
  if (!orderKindRules(kind).isTracked) return null;
  if (track_code) return track_code;
  const code = newTrackCode();
  updateWhere(database, 'service_orders', { track_code: code }, 'id = ?', [id]);
  return code;
}

/** Null while the server knows nothing of the store: its customers would find no page there. */
export function orderTrackLink(context: RequestContext, trackCode: string | null): string | null {
  const isThere = syncEnabled(loadSyncSettings(context.database));
  const base = trackBaseUrl(context);
  return trackCode && isThere && base ? `${base}/c/${trackCode}` : null;
}

const trackShape = v.object({ baseUrl: orNull(v.string()) });

/** The address that the server has told; until then that of the server itself. */
function trackBaseUrl({ database, services }: RequestContext): string {
  const told = readSetting(database, 'serviceOrders.track', trackShape).baseUrl;
  return told ? told.replace(/\/+$/, '') : (/^https?:\/\/[^/?#]+/.exec(services.serverAccess.apiBaseUrl)?.[0] ?? '');
}
