import * as v from 'valibot';
import type { AppDatabase } from '../../core/database/database.ts';
import { hasTable, updateWhere } from '../../core/database/rows.ts';
import { openObject, orUndefined, readJsonObject } from '../../core/json.ts';
import type { RequestContext } from '../../core/request-context.ts';
import type { Row } from '../../core/schema/contract.ts';
import { nowIso } from '../../core/time.ts';
import { contactNameSql, contactSourceSql } from './debt-contacts.ts';

/** What a debtor sent through the page with their debts, for somebody here to decide on. */
export interface PendingLinkRequest {
  id: string;
  contactId: string;
  contactName: string;
  /** A transfer that they say they have made, or the wish that their data goes. */
  kind: 'PROOF' | 'ERASE';
  amount: number;
  at: string;
  note: string | null;
}

type StoredRequest = Row<'utang_link_requests'>;

/** What came with a request, and what the store has decided since. */
const payloadShape = openObject({
  note: orUndefined(v.string()),
  reason: orUndefined(v.string()),
  decision: orUndefined(v.string()),
});

export const readPayload = (json: string | null) => readJsonObject(json, payloadShape) ?? {};

/** The requests that wait for a decision, of one contact or of all, the oldest first. */
export function pendingDebtLinkRequests(
  { database }: RequestContext,
  contactId: string | null = null,
): PendingLinkRequest[] {
  if (!hasTable(database, 'utang_link_requests')) return [];
  return database
    .selectAll<PendingLinkRequest & Pick<StoredRequest, 'payload_json'>>(
      `SELECT q.id, uc.id AS contactId, ${contactNameSql} AS contactName, q.kind, coalesce(q.amount, 0) AS amount, q.at,
         q.payload_json
       FROM utang_link_requests q JOIN (${contactSourceSql}) ON uc.id = q.contact_id
       WHERE q.kind IN ('PROOF', 'ERASE') AND coalesce(?, q.contact_id) = q.contact_id
         AND q.deleted_at IS NULL AND uc.deleted_at IS NULL
       ORDER BY q.at, q.id`,
      [contactId],
    )
    .flatMap(({ payload_json, ...request }) => {
      const { decision, note = null } = readPayload(payload_json);
      return decision ? [] : { ...request, note };
    });
}

export function markLinkRequestDecision(
  database: AppDatabase,
  request: Pick<StoredRequest, 'id' | 'payload_json' | 'version'>,
  decision: {
    decision: 'ACCEPTED' | 'REJECTED' | 'DONE';
    acceptedAmount?: number;
    reason?: string;
    answered?: boolean;
  },
): void {
  const now = nowIso();
  const { id } = request;
  const payload = { ...readPayload(request.payload_json), ...decision, decided_at: now };
  const change = { payload_json: JSON.stringify(payload) };
  updateWhere(database, 'utang_link_requests', change, 'id = ?', [id]);
}
