import { maskMiddle } from '../../../core/audit.ts';
import { isWalkInCustomer } from '../../../core/config/walk-in-customer.ts';
import type { AppDatabase } from '../../../core/database/database.ts';
import { toLocalPhone } from '../../../core/phone.ts';
import type { RequestContext } from '../../../core/request-context.ts';
import type { Row } from '../../../core/schema/contract.ts';
import { plainName } from '../../../core/texts.ts';
import { findLiveCustomer } from '../../../customers/customer-view.ts';
import { erasedName } from '../../../customers/erased-customers.ts';
import { isCalled, openingOwners } from './opening-balances.ts';

type Customer = Row<'customers'>;

/**
 * Tells why a row of this number is about nobody who has it now: what was put right here since the last file stays so. Null
 * where the row is about who has the number, or about somebody new.
 */
export function formerCustomers(context: RequestContext) {
  const { database } = context;
  const mergedAway = phonesMergedAway(context);
  const writtenDown = customersAsWrittenDown(context);
  return (phone: string | null, name: string | null, stored: Customer | null): string | null => {
    const mainName = mergedAway.get(toLocalPhone(phone));
    if (!stored && mainName !== undefined) return `pelanggan dengan nomor ini sudah digabung ke "${mainName}"`;
    const former = openingOwners(database, phone)[0]?.owner ?? writtenDown(phone, name);
    if (!former || former.id === stored?.id) return null;
    if (stored && (isCalled(stored, name) || !isCalled(former, name))) return null;
    return whyKept(database, former) ?? `"${former.name}" kini memakai nomor lain`;
  };
}

/** The phones of those who go on under another record, with its name. */
function phonesMergedAway({ database }: RequestContext): Map<string, string> {
  const merged = database.selectAll<{ phone: string; mainName: string }>(
    `SELECT c.phone, main.name AS mainName FROM customers c JOIN customers main ON main.id = c.merged_into
     WHERE c.merged_into IS NOT NULL AND c.phone IS NOT NULL AND c.deleted_at IS NULL`,
  );
  return new Map(merged.map(({ phone, mainName }) => [toLocalPhone(phone), mainName]));
}

/** Finds who was first written down with this number. The log keeps as much of it as tells people of one name apart. */
function customersAsWrittenDown({ database }: RequestContext) {
  const first = database.selectAll<{ id: string; name: string; phone: string }>(
    `SELECT c.id, c.name, a.after_json ->> 'phone' AS phone FROM audit_logs a JOIN customers c ON c.id = a.entity_id
     WHERE a.entity = 'customers' AND a.action = 'CREATE' AND c.merged_into IS NULL AND c.deleted_at IS NULL`,
  );
  const keyOf = (phone: string | null, name: string | null) => `${phone} ${plainName(name ?? '')}`;
  const ids = new Map(first.map(({ id, name, phone }) => [keyOf(phone, name), id]));
  return (phone: string | null, name: string | null): Customer | null =>
    findLiveCustomer(database, ids.get(keyOf(phone && maskMiddle(phone), name)) ?? '');
}

/** What has become of a customer, where no file may change that any more. */
export function whyKept(database: AppDatabase, { id, name, merged_into: mainId }: Customer): string | null {
  if (isWalkInCustomer(id)) return 'pelanggan ini dipakai untuk semua yang tanpa nama';
  if (name === erasedName) return 'data pelanggan ini sudah dihapus atas permintaannya';
  return mainId && `pelanggan ini sudah digabung ke "${findLiveCustomer(database, mainId)?.name}"`;
}
