import * as v from 'valibot';
import { askServer } from '../core/api-client.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { orNull } from '../core/json.ts';
import type { AppServices } from '../core/services.ts';
import { readSetting, writeSetting } from '../core/settings.ts';
import { nowIso } from '../core/time.ts';

const key = 'serviceOrders.track';
const answerShape = v.object({ publicBaseUrl: orNull(v.string()) });
const storedShape = v.object({ baseUrl: orNull(v.string()) });

const pauseMs = 30 * 60_000;
const askedAt = new WeakMap<AppServices, number>();

/** Asks now and then under which address customers follow their orders. Without an answer the known one stays. */
export async function keepTrackingAddress(services: AppServices): Promise<void> {
  const now = Date.now();
  if (now - (askedAt.get(services) ?? Number.NEGATIVE_INFINITY) < pauseMs) return;
  askedAt.set(services, now);
  try {
    const request = { method: 'GET', path: '/api/store/track/v1/config', timeoutSeconds: 6 } as const;
    const { publicBaseUrl } = await askServer(services.serverAccess, request, answerShape);
    saveTrackingBaseUrl(services.database, publicBaseUrl);
  } catch {
    // It is asked for again after the pause.
  }
}

function saveTrackingBaseUrl(database: AppDatabase, address: string | null): void {
  if (address === null || !/^https?:\/\//.test(address)) return;
  const baseUrl = address.replace(/\/+$/, '');
  if (readSetting(database, key, storedShape).baseUrl === baseUrl) return;
  writeSetting(database, key, { baseUrl, fetchedAt: nowIso() });
}
