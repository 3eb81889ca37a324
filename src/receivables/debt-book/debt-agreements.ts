import { writeAuditLog } from '../../core/audit.ts';
import type { AppDatabase } from '../../core/database/database.ts';
import { updateWhere } from '../../core/database/rows.ts';
import { runInTransaction } from '../../core/database/transaction.ts';
import type { RequestContext } from '../../core/request-context.ts';
import { writeMeta } from '../../core/settings.ts';
import { nowIso } from '../../core/time.ts';
import { getDebtBookContact } from './debt-contacts.ts';
import { readPayload } from './link-requests.ts';

/** What a debtor has said of the record of their debts. */
export interface DebtAgreement {
  agreed: boolean;
  at: string;
  reason: string | null;
}

export function latestDebtAgreement(database: AppDatabase, contactId: string): DebtAgreement | null {
  const mark = database.selectOne<{ kind: string; at: string; payload_json: string | null }>(
    `SELECT kind, at, payload_json FROM utang_link_requests
     WHERE contact_id = ? AND kind IN ('AGREE', 'DISAGREE') AND deleted_at IS NULL ORDER BY at DESC, id DESC LIMIT 1`,
    [contactId],
  );
  return mark && { agreed: mark.kind === 'AGREE', at: mark.at, reason: readPayload(mark.payload_json).reason ?? null };
}

/** Somebody has talked with a debtor who didn't agree: reminders may go again. */
export function markDebtDiscussed(context: RequestContext, contactId: string): void {
  const { database, session } = context;
  runInTransaction(database, () => {
    const { id } = getDebtBookContact(context, contactId);
    updateWhere(database, 'utang_contacts', { disputed_at: null }, 'id = ?', [id]);
    writeMeta(database, `utang_discussed:${contactId}`, nowIso());
    writeAuditLog(database, session.userId, 'UPDATE', 'utang_contacts', {
      entityId: contactId,
      after: { discussed: true },
    });
  });
}
