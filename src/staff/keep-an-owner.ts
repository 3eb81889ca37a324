import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { updateWhere } from '../core/database/rows.ts';
import { hasStore } from '../core/sync-settings.ts';
import { listOwners } from './forgotten-pin.ts';

/**
 * Two owners may have switched each other off, or made each other cashiers, before their phones met. Nobody could give
 * rights back then, so the last one of them stays.
 */
export function keepAnOwner(database: AppDatabase): void {
  if (!hasStore(database) || listOwners(database).length > 0) return;
  const last = database.selectOne<{ userId: string; roleId: string }>(
    `SELECT a.entity_id AS userId, r.id AS roleId FROM audit_logs a JOIN roles r ON r.id = before_json ->> '$.roleId'
     WHERE a.entity = 'users' AND r.system_role = 'OWNER' AND before_json ->> '$.active'
       AND NOT (after_json ->> '$.active' AND after_json ->> '$.roleId' = r.id)
     ORDER BY a.at DESC, a.id DESC LIMIT 1`,
  );
  if (!last) return;
  const { userId, roleId } = last;
  updateWhere(database, 'users', { active: true, role_id: roleId }, 'id = ?', [userId]);
  writeAuditLog(database, null, 'UPDATE', 'users', {
    entityId: userId,
    after: { roleId, active: true },
    note: 'Toko harus punya minimal satu Pemilik yang aktif',
  });
}
