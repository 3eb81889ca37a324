import { AppError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { catchUpWithOthers } from '../sync/catch-up.ts';
import { syncAfterCurrent } from '../sync/sync-run.ts';
import { type MergeResult, mergeCustomers, requireMergeRight } from './merge-customers.ts';

/** A merge can't be undone. So this device first learns what the others have done to both records. */
export async function mergeWhenOnline(context: RequestContext, mainId: string, mergedId: string): Promise<MergeResult> {
  requireMergeRight(context);
  if (!(await catchUpWithOthers(context.services))) {
    throw new AppError('MERGE_OFFLINE', 'Gabungkan pelanggan hanya bisa saat online. Periksa koneksi lalu coba lagi.');
  }
  const result = mergeCustomers(context, mainId, mergedId);
  // The others should hear of it soon, but nobody waits for that.
  void syncAfterCurrent(context.services);
  return result;
}
