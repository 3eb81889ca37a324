import { AppError } from '../core/errors.ts';
import type { RequestContext } from '../core/request-context.ts';
import { searchCustomers } from './customer-search.ts';
import { type CustomerView, getCustomer, getLiveCustomer } from './customer-view.ts';
import { type MergePreview, mergePreview } from './merge-customers.ts';
import { customersByPhone } from './same-phone.ts';

export interface MergeCandidate extends Pick<CustomerView, 'id' | 'name' | 'memberNo' | 'phone'> {
  hasSamePhone: boolean;
}

export interface MergePair {
  mainId: string;
  mergedId: string;
}

interface MergeDialogState {
  candidates: MergeCandidate[];
  /** What merging the two would do, or why they can't be merged; null until both are known. */
  preview: MergePreview | { problem: string } | null;
}

/** Who may be the same person as a customer, and what would become of the two records. */
export const loadMergeDialog = (
  context: RequestContext,
  customerId: string,
  search: string,
  pair: MergePair | null,
): MergeDialogState => ({
  candidates: mergeCandidates(context, customerId, search),
  preview: pair && previewOrProblem(context, pair),
});

/** Without a search, those with the same number come first. */
function mergeCandidates(context: RequestContext, customerId: string, search: string): MergeCandidate[] {
  const { database } = context;
  const { phone } = getLiveCustomer(database, customerId);
  const samePhone = [...customersByPhone(database, [phone]).values()].flat().map(({ id }) => id);
  const found = searchCustomers(context, search, 30).map(({ id }) => id);
  const ids = new Set(search.trim() === '' ? [...samePhone, ...found] : found);
  ids.delete(customerId);
  return [...ids].slice(0, 20).map((id) => {
    const { name, memberNo, phone: shownPhone } = getCustomer(context, id);
    return { id, name, memberNo, phone: shownPhone, hasSamePhone: samePhone.includes(id) };
  });
}

function previewOrProblem(
  context: RequestContext,
  { mainId, mergedId }: MergePair,
): MergePreview | { problem: string } {
  try {
    return mergePreview(context, mainId, mergedId);
  } catch (error) {
    if (error instanceof AppError) return { problem: error.message };
    throw error;
  }
}
