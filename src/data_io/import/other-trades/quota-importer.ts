import { writeAuditLog } from '../../../core/audit.ts';
import { insertRow, updateWhere } from '../../../core/database/rows.ts';
import { formatQtyMilli } from '../../../core/formats.ts';
import { uuidV7 } from '../../../core/ids.ts';
import type { RequestContext } from '../../../core/request-context.ts';
import type { Row } from '../../../core/schema/contract.ts';
import { nowIso } from '../../../core/time.ts';
import { findPhoneOwner } from '../../../customers/same-phone.ts';
import { type Cell, CellProblem, parseDate, parsePhone, parseQuantity, parseText } from '../rows/cell-parsers.ts';
import { type Importer, type ImportRow, type RowCells, SeenValues } from '../rows/import-row.ts';
import { openingNote, openingRefType } from '../rows/opening-balances.ts';

type Grant = Pick<Row<'laundry_quota_txns'>, 'id' | 'qty_milli' | 'expires_at'>;

/** A quota without a last day would never be used. */
const farDay = '2999-12-31';

/** What customers have left of their packages: one grant for each of them, however often the file comes. */
export function quotaImporter(context: RequestContext): Importer {
  const { database } = context;
  const seen = new SeenValues();

  const findCustomer = (cell: Cell) => {
    const phone = parsePhone(cell);
    const customer = findPhoneOwner(database, phone);
    if (!customer) throw new CellProblem(`pelanggan dengan nomor ${phone} belum ada. Impor pelanggannya dulu`);
    return customer;
  };
  const findPackage = ({ text }: Cell) => {
    const found = database.selectOne<Pick<Row<'laundry_packages'>, 'id' | 'name' | 'unit'>>(
      'SELECT id, name, unit FROM laundry_packages WHERE lower(name) = lower(?) AND deleted_at IS NULL AND active = 1',
      [text],
    );
    if (!found) throw new CellProblem(`paket "${text}" belum ada. Buat dulu di menu Paket`);
    return found;
  };

  const check = (row: ImportRow, cells: RowCells) => {
    for (const key of ['telepon', 'paket', 'sisa_kuota']) cells.require(key);
    const customer = cells.read('telepon', findCustomer);
    const bought = cells.read('paket', findPackage);
    const quota = cells.read('sisa_kuota', (cell) => parseQuantity(cell, { isWhole: bought?.unit !== 'kg' }));
    const lastDay = cells.read('berlaku_sampai', parseDate);
    row.label = customer?.name ?? cells.read('nama', (cell) => parseText(cell, 120)) ?? '';
    if (!customer || !bought || quota === null) return row;
    seen.note(row, 'nomor HP dan paket', `${customer.id} ${bought.id}`);

    const grant = database.selectOne<Grant>(
      `SELECT id, qty_milli, expires_at FROM laundry_quota_txns
       WHERE customer_id = ? AND package_id = ? AND kind = 'GRANT' AND ref_type = ?`,
      [customer.id, bought.id, openingRefType],
    );
    if (grant) cells.attempt(() => requireUnused(context, grant, quota));
    const expiresAt = lastDay === null && grant?.expires_at ? grant.expires_at : endOfDay(lastDay ?? farDay);
    if (grant) row.action = grant.qty_milli === quota && grant.expires_at === expiresAt ? 'unchanged' : 'update';
    const save = () => {
      const change = { qty_milli: quota, expires_at: expiresAt };
      saveGrant(context, grant, { customer_id: customer.id, package_id: bought.id, ...change });
      return 1;
    };
    return { ...row, save };
  };
  return { check };
}

const endOfDay = (day: string): string => new Date(`${day}T23:59:59.999`).toISOString();

function requireUnused({ database }: RequestContext, { id }: Grant, quota: number): void {
  const uses = database.selectOne<{ used: number }>(
    'SELECT -coalesce(sum(qty_milli), 0) AS used FROM laundry_quota_txns WHERE grant_id = ?',
    [id],
  );
  const used = uses?.used ?? 0;
  if (quota < used)
    throw new CellProblem(`sisa kuota tidak boleh di bawah yang sudah dipakai (${formatQtyMilli(used)})`);
}

function saveGrant(
  { database, session }: RequestContext,
  grant: Grant | null,
  values: { customer_id: string; package_id: string; qty_milli: number; expires_at: string },
): void {
  const now = nowIso();
  const { qty_milli, expires_at } = values;
  const id = grant?.id ?? uuidV7();
  if (grant) {
    updateWhere(database, 'laundry_quota_txns', { qty_milli, expires_at }, 'id = ?', [id]);
  } else {
    insertRow(database, 'laundry_quota_txns', {
      id,
      ...values,
      kind: 'GRANT',
      ref_type: openingRefType,
      note: openingNote,
      user_id: session.userId,
      at: now,
      created_at: now,
      updated_at: now,
    });
  }
  writeAuditLog(database, session.userId, grant ? 'ADJUST' : 'CREATE', 'laundry_quota_txns', {
    entityId: id,
    after: { qtyMilli: qty_milli, expiresAt: expires_at },
    note: openingNote,
  });
}
