import { writeAuditLog } from '../core/audit.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { readTexts } from '../core/json.ts';
import type { RequestContext } from '../core/request-context.ts';
import { nowIso } from '../core/time.ts';
import { cashRecordingMode, cashSettings, writeCashSettings } from './cash-settings.ts';

/** Says why shifts would help, once others than the owner take money; null while they wouldn't. */
export function staffCashAdvice(database: AppDatabase): string | null {
  const { owners, staff } = listMoneyTakers(database);
  if (cashRecordingMode(database) !== 'NO_SHIFT' || staff.length === 0) return null;
  return `Ada ${owners.length + staff.length} orang yang menerima uang. Shift membantu menghitung uang per orang.`;
}

export interface ShiftOffer {
  title: string;
  text: string;
}

/**
 * Offers shifts to the owner who has just added the first person that takes money. A store is asked once, whatever the
 * answer.
 */
export function staffShiftOffer({ database, session }: RequestContext, newUserId: string): ShiftOffer | null {
  const mode = cashRecordingMode(database);
  if (session.systemRole !== 'OWNER' || mode !== 'NO_SHIFT' || cashSettings(database).staffOfferAt) return null;
  const { owners, staff } = listMoneyTakers(database);
  const [first, ...others] = staff;
  if (first?.id !== newUserId || others.length > 0) return null;
  runInTransaction(database, () => {
    writeCashSettings(database, { mode, staffOfferAt: nowIso() });
    writeAuditLog(database, session.userId, 'CASH_STAFF_OFFER', 'settings', { entityId: 'cash' });
  });
  const business = database.selectOne<{ name: string }>('SELECT name FROM business_profile LIMIT 1');
  return {
    title: `${first.name} sudah ditambahkan`,
    text: `Sekarang ada ${owners.length + 1} orang yang bisa menerima uang di ${business?.name ?? ''}. Pakai shift supaya uang tiap orang dihitung sendiri-sendiri saat ganti jaga?`,
  };
}

interface MoneyTaker {
  id: string;
  name: string;
  systemRole: string | null;
  permissions: string | null;
}

/** The people who work with the drawer: the owners, and whoever a role lets sell or keep the cash. */
function listMoneyTakers(database: AppDatabase): { owners: MoneyTaker[]; staff: MoneyTaker[] } {
  const users = database.selectAll<MoneyTaker>(
    `SELECT u.id, u.name, r.system_role AS systemRole, r.permissions_json AS permissions
     FROM users u LEFT JOIN roles r ON r.id = u.role_id WHERE u.deleted_at IS NULL AND u.active <> 0`,
  );
  const isOwner = (user: MoneyTaker) => user.systemRole === 'OWNER';
  const takesMoney = (user: MoneyTaker) =>
    readTexts(user.permissions).some((key) => key === 'shift.manage' || key === 'sales.checkout');
  return { owners: users.filter(isOwner), staff: users.filter((user) => !isOwner(user) && takesMoney(user)) };
}
