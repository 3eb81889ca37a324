import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { fail, invalidError, notFoundError } from '../core/errors.ts';
import { uuidV7 } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { variantLabelSql } from '../inventory/variant-names.ts';
import { requireUserExists } from '../staff/user-exists.ts';
import type { CommissionRule } from './best-rule.ts';
import type { CommissionType } from './rule-value.ts';

/** What a rule is for: all services, one category or one variant. */
export type CommissionScope = 'ALL' | 'CATEGORY' | 'VARIANT';

export interface CommissionRuleInput {
  /** Null for everybody. */
  staffUserId: string | null;
  scope: CommissionScope;
  /** The category or variant. */
  targetId: string | null;
  type: CommissionType;
  /** Basis points, or rupiah for each unit. */
  value: number;
  active: boolean;
}

export interface CommissionRuleRow extends CommissionRuleInput {
  id: string;
  /** Null when the rule is for everybody. */
  staffName: string | null;
  /** Null when it is for all services. */
  targetName: string | null;
}

/** All rules that there are, also those that are switched off. */
export const listCommissionRules = ({ database }: RequestContext): CommissionRuleRow[] =>
  database
    .selectAll<Omit<CommissionRuleRow, 'active'> & { isActive: boolean }>(
      `SELECT r.id, r.staff_user_id AS staffUserId, r.scope, r.target_id AS targetId, r.type, r.value, r.active AS isActive,
         iif(r.staff_user_id IS NULL, NULL, coalesce(u.name, '-')) AS staffName,
         CASE r.scope WHEN 'CATEGORY' THEN coalesce(c.name, '-') WHEN 'VARIANT' THEN coalesce(${variantLabelSql}, '-') END AS targetName
       FROM commission_rules r LEFT JOIN users u ON u.id = r.staff_user_id
         LEFT JOIN categories c ON r.scope = 'CATEGORY' AND c.id = r.target_id
         LEFT JOIN item_variants v ON r.scope = 'VARIANT' AND v.id = r.target_id LEFT JOIN items i ON i.id = v.item_id
       WHERE r.deleted_at IS NULL ORDER BY r.created_at, r.rowid`,
    )
    .map(({ isActive, ...rule }) => ({ ...rule, active: isActive }));

/** Gives the id of the rule, which is a new one when none is given. */
export function saveCommissionRule(context: RequestContext, ruleId: string | null, rule: CommissionRuleInput): string {
  const { scope, type, value, active } = rule;
  if (!['ALL', 'CATEGORY', 'VARIANT'].includes(scope) || !['PERCENT', 'AMOUNT'].includes(type)) {
    throw invalidError('Aturan komisi tidak valid');
  }
  if (value < 0) throw invalidError('Nilai komisi tidak boleh negatif', 'value');
  const { database, session } = context;
  return runInTransaction(database, () => {
    if (type === 'PERCENT' && value > 10_000) throw invalidError('Persentase komisi maksimal 100%', 'value');
    const targetId = requireTarget(database, rule);
    const staffUserId = rule.staffUserId || null;
    requireUserExists(database, staffUserId);
    const saved = { staff_user_id: staffUserId, scope, target_id: targetId, type, value, active };
    const after = { staffUserId, scope, targetId, type, value, active };
    if (ruleId === null) {
      const [id, now] = [uuidV7(), nowIso()];
      insertRow(database, 'commission_rules', { id, ...saved, created_at: now, updated_at: now });
      writeAuditLog(database, session.userId, 'CREATE', 'commission_rules', { entityId: id, after });
      return id;
    }
    const before = requireRule(database, ruleId);
    updateWhere(database, 'commission_rules', saved, 'id = ?', [ruleId]);
    writeAuditLog(database, session.userId, 'UPDATE', 'commission_rules', { entityId: ruleId, before, after });
    return ruleId;
  });
}

/** Commissions that were paid by it stay paid; what is still to be paid counts without it. */
export function deleteCommissionRule({ database, session }: RequestContext, ruleId: string): void {
  runInTransaction(database, () => {
    const before = requireRule(database, ruleId);
    const now = nowIso();
    updateWhere(database, 'commission_rules', { deleted_at: now }, 'id = ?', [ruleId]);
    writeAuditLog(database, session.userId, 'DELETE', 'commission_rules', { entityId: ruleId, before });
  });
}

const requireRule = (database: AppDatabase, ruleId: string): CommissionRule =>
  database.selectOne<CommissionRule>('SELECT * FROM commission_rules WHERE id = ? AND deleted_at IS NULL', [ruleId]) ??
  fail(notFoundError('Aturan komisi'));

/** A rule for all services has no target, whatever the form still held. */
function requireTarget(database: AppDatabase, { scope, targetId }: CommissionRuleInput): string | null {
  if (scope === 'ALL') return null;
  const [table, refusal] =
    scope === 'CATEGORY' ? ['categories', 'Pilih kategori'] : ['item_variants', 'Pilih produk / layanan'];
  if (!targetId || !database.selectOne(`SELECT 1 FROM ${table} WHERE id = ?`, [targetId])) {
    throw invalidError(refusal, 'targetId');
  }
  return targetId;
}
