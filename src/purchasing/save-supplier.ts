import { writeAuditLog } from '../core/audit.ts';
import { insertRow, updateWhere } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { uuidV7 } from '../core/ids.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { Row } from '../core/schema/contract.ts';
import { trimOrNull, withSingleBlanks } from '../core/texts.ts';
import { nowIso } from '../core/time.ts';
import { fieldError, requireNotNegative } from './field-error.ts';
import { ensureSupplierCodeFree, nextSupplierCode, requireSupplier, supplierIsUsed } from './supplier-records.ts';

/** Texts come as they were typed. */
export interface SupplierInput {
  /** Left empty, it is the next free one. */
  code: string;
  name: string;
  contactName: string;
  phone: string;
  email: string;
  address: string;
  paymentTermDays: number;
  notes: string;
  active: boolean;
}

/** Adds a supplier, or changes the one with the id, and gives the id. */
export function saveSupplier(context: RequestContext, input: SupplierInput, supplierId: string | null): string {
  const typed = checkedInput(input);
  const { database, session } = context;
  return runInTransaction(database, () => {
    const stored = supplierId === null ? null : requireSupplier(database, supplierId);
    const code = typed.code ?? nextSupplierCode(database);
    // Two phones may have given one code apart.
    if (code !== stored?.code) ensureSupplierCodeFree(database, code, supplierId);
    const after = { ...typed, code };
    const columns = {
      code,
      name: typed.name,
      contact_name: typed.contactName,
      phone: typed.phone,
      email: typed.email,
      address: typed.address,
      payment_term_days: typed.paymentTermDays,
      notes: typed.notes,
      active: typed.active,
    };
    if (stored) {
      updateWhere(database, 'suppliers', columns, 'id = ?', [stored.id]);
      const before = supplierRowToJson(stored);
      writeAuditLog(database, session.userId, 'UPDATE', 'suppliers', { entityId: stored.id, before, after });
      return stored.id;
    }
    const id = uuidV7();
    const now = nowIso();
    insertRow(database, 'suppliers', { id, ...columns, created_at: now, updated_at: now });
    writeAuditLog(database, session.userId, 'CREATE', 'suppliers', { entityId: id, after });
    return id;
  });
}

/** Whole addresses only, and none that a mail server would refuse at once. */
const emailPattern = /^(?!\.)(?!.*\.\.)([A-Za-z0-9_'+\-.]*)[A-Za-z0-9_+-]@([A-Za-z0-9][A-Za-z0-9-]*\.)+[A-Za-z]{2,}$/;

function checkedInput(input: SupplierInput) {
  const name = withSingleBlanks(input.name.trim());
  if (name === '') throw fieldError('name', 'Nama supplier wajib diisi');
  const email = trimOrNull(input.email);
  if (email !== null && !emailPattern.test(email)) throw fieldError('email', 'Email tidak valid');
  requireNotNegative('paymentTermDays', input.paymentTermDays);
  if (input.paymentTermDays > 365) throw fieldError('paymentTermDays', 'Tempo bayar maksimal 365 hari');
  return {
    code: trimOrNull(input.code),
    name,
    contactName: trimOrNull(input.contactName),
    phone: trimOrNull(input.phone),
    email,
    address: trimOrNull(input.address),
    paymentTermDays: input.paymentTermDays,
    notes: trimOrNull(input.notes),
    active: input.active,
  };
}

/** Whoever is switched off is no longer offered when goods come in. */
export function setSupplierActive({ database, session }: RequestContext, supplierId: string, active: boolean): void {
  runInTransaction(database, () => {
    const stored = requireSupplier(database, supplierId);
    updateWhere(database, 'suppliers', { active }, 'id = ?', [supplierId]);
    writeAuditLog(database, session.userId, active ? 'ACTIVATE' : 'DEACTIVATE', 'suppliers', {
      entityId: supplierId,
      before: { active: stored.active === 1 },
      after: { active },
    });
  });
}

/** A supplier that documents name is only switched off. */
export function deleteSupplier({ database, session }: RequestContext, supplierId: string): 'DELETED' | 'DEACTIVATED' {
  return runInTransaction(database, () => {
    const stored = requireSupplier(database, supplierId);
    const now = nowIso();
    const isUsed = supplierIsUsed(database, supplierId);
    const change = { active: false, deleted_at: isUsed ? undefined : now };
    updateWhere(database, 'suppliers', change, 'id = ?', [supplierId]);
    if (!isUsed) database.execute('DELETE FROM supplier_products WHERE supplier_id = ?', [supplierId]);
    writeAuditLog(database, session.userId, isUsed ? 'DEACTIVATE' : 'DELETE', 'suppliers', {
      entityId: supplierId,
      before: supplierRowToJson(stored),
      note: isUsed ? 'Supplier sudah dipakai di transaksi, dinonaktifkan' : null,
    });
    return isUsed ? 'DEACTIVATED' : 'DELETED';
  });
}

const supplierRowToJson = (row: Row<'suppliers'>) => ({
  id: row.id,
  code: row.code,
  name: row.name,
  contactName: row.contact_name,
  phone: row.phone,
  email: row.email,
  address: row.address,
  paymentTermDays: row.payment_term_days,
  notes: row.notes,
  active: row.active === 1,
  createdAt: row.created_at,
  updatedAt: row.updated_at,
  deletedAt: row.deleted_at,
  version: row.version,
});
