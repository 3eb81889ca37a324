import { writeAuditLog } from '../../../core/audit.ts';
import { insertRow, updateWhere } from '../../../core/database/rows.ts';
import { ymdText } from '../../../core/dates.ts';
import { formatRupiah, groupThousands } from '../../../core/formats.ts';
import { uuidV7 } from '../../../core/ids.ts';
import { toLocalPhone } from '../../../core/phone.ts';
import type { RequestContext } from '../../../core/request-context.ts';
import type { Row } from '../../../core/schema/contract.ts';
import { withSingleBlanks } from '../../../core/texts.ts';
import { nowIso } from '../../../core/time.ts';
import { autoMergeCustomers } from '../../../customers/auto-merge.ts';
import { findLiveCustomer, getLiveCustomer } from '../../../customers/customer-view.ts';
import { loyaltyPointsBalance } from '../../../customers/loyalty/loyalty-points.ts';
import { findPhoneOwner } from '../../../customers/same-phone.ts';
import { customerCreditBalance } from '../../../customers/store-credit.ts';
import {
  type Cell,
  CellProblem,
  parseDate,
  parseEmail,
  parsePhone,
  parseRupiah,
  parseText,
  parseWholeInRange,
} from './cell-parsers.ts';
import { formerCustomers, whyKept } from './former-customers.ts';
import {
  changedValues,
  type Given,
  type Importer,
  type ImportRow,
  noteValue,
  type RowCells,
  SeenValues,
} from './import-row.ts';
import {
  bookOpeningDeposit,
  bookOpeningPoints,
  isCalled,
  openingDifference,
  openingRecordIds,
} from './opening-balances.ts';
import { addedDebt, type DebtChange, findKnownDebts, openingDebtChange, saveOpeningDebt } from './opening-debt.ts';

type Customer = Row<'customers'>;

/** What a file says of a customer himself; null where it says nothing. */
type CustomerValues = ReturnType<typeof readValues> & { phone: string | null };

interface OpeningChanges {
  points: number;
  deposit: number;
  debt: DebtChange | null;
  owedBefore: number;
}

/** Customers are known by their phone. What they had and owed elsewhere is booked once, however often the file comes. */
export function customerImporter(context: RequestContext): Importer {
  const { database } = context;
  const seen = new SeenValues();
  const touchedIds: string[] = [];
  const whyLeftOut = formerCustomers(context);

  const check = (row: ImportRow, cells: RowCells) => {
    const own = cells.ownId === null ? null : findLiveCustomer(database, cells.ownId);
    if (!own) cells.require('telepon');
    const phone = cells.read('telepon', parsePhone);
    const values = readValues(cells);
    row.label = [values.name, phone].filter(Boolean).join(' · ');
    if (own) row.label ||= own.name;
    else if (phone === null) return row;
    const owner = findPhoneOwner(database, phone, own?.id);
    const stored = own ?? (owner && getLiveCustomer(database, owner.id));
    const reason = own ? whyKept(database, own) : whyLeftOut(phone, values.name, stored);
    if (reason !== null) {
      row.action = 'unchanged';
      row.warnings.push(`tidak diubah: ${reason}`);
      return row;
    }
    seen.note(row, 'nomor HP', phone);
    // In our own export, who is known has an ID: a copied row without one makes nobody else of them.
    const isNew = cells.ownId === '' && values.name !== null && owner !== null && !isCalled(owner, values.name);
    if (owner && (own || isNew)) row.errors.push(`nomor HP sudah dipakai pelanggan "${owner.name}"`);
    if (!stored && values.name === null) row.errors.push('nama wajib diisi untuk pelanggan baru');
    const opening = readOpening(context, row, cells, stored);
    const isSameNumber = stored !== null && toLocalPhone(stored.phone) === toLocalPhone(phone);
    const change = changedValues({ ...values, phone: isSameNumber ? null : phone }, stored ?? {});
    const changed = changedNames(change, opening);
    if (stored) {
      row.label ||= stored.name;
      row.action = changed.length > 0 ? 'update' : 'unchanged';
      if (changed.length > 0) row.warnings.push(`diubah: ${changed.join(', ')}`);
      noteValue(row, 'nama', stored.name, change.name ?? stored.name);
    }
    noteBalances(context, row, stored, opening, change.credit_limit);
    const save = () => {
      const id = stored?.id ?? addCustomer(context, { ...change, name: values.name ?? '' });
      if (stored) changeCustomer(context, stored, change);
      if (!stored || Object.keys(change).length > 0) touchedIds.push(id);
      return saveOpening(context, id, opening);
    };
    return { ...row, save };
  };

  return { check, finish: () => autoMergeCustomers(database, { ids: touchedIds }) };
}

const readValues = (cells: RowCells) => ({
  name: cells.read('nama', (cell) => withSingleBlanks(parseText(cell, 120) ?? '') || null),
  email: cells.read('email', parseEmail),
  address: cells.read('alamat', (cell) => parseText(cell, 500)),
  notes: cells.read('catatan', (cell) => parseText(cell, 2000)),
  birth_date: cells.read('tanggal_lahir', parseBirthDate),
  customer_group: cells.read('grup', (cell) => parseText(cell, 40)),
  credit_limit: cells.read('limit_kredit', parseRupiah),
});

function parseBirthDate(cell: Cell): string {
  const date = parseDate(cell, 1900);
  if (date > ymdText(new Date())) throw new CellProblem(`${cell.label} tidak boleh di masa depan: "${cell.text}"`);
  return date;
}

const columnWords: Readonly<Record<keyof CustomerValues, string>> = {
  name: 'nama',
  phone: 'nomor HP',
  email: 'email',
  address: 'alamat',
  notes: 'catatan',
  birth_date: 'tanggal lahir',
  customer_group: 'grup',
  credit_limit: 'limit piutang',
};

const changedNames = (change: Given<CustomerValues>, { points, deposit, debt }: OpeningChanges): string[] => [
  ...Object.keys(change).map((column) => columnWords[column as keyof CustomerValues]),
  ...(points === 0 ? [] : ['poin']),
  ...(deposit === 0 ? [] : ['saldo deposit']),
  ...(debt === null ? [] : ['saldo piutang']),
];

function readOpening(
  { database }: RequestContext,
  row: ImportRow,
  cells: RowCells,
  stored: Customer | null,
): OpeningChanges {
  const recordIds = stored ? openingRecordIds(database, stored) : [];
  const difference = (kind: 'points' | 'deposit', wanted: number) =>
    openingDifference(database, kind, recordIds, wanted);
  const debts = findKnownDebts(database, recordIds);
  const dueDate = cells.read('jatuh_tempo', parseDate);
  const owed = cells.read('saldo_piutang', parseRupiah);
  const points = cells.read('poin', (cell) => parseWholeInRange(cell, 100_000_000));
  // Our own export tells today's points, which go on with every sale; other apps tell those that a customer brings along. A
  // row without an ID may be a copy, with the points of somebody else.
  const isExported = cells.ownId === '' || (cells.ownId !== null && stored !== null);
  if (isExported && points !== null) row.warnings.push('poin tidak diubah: poin mengikuti transaksi pelanggan');
  const isTodays = isExported || (stored !== null && points === loyaltyPointsBalance(database, stored.id));
  return {
    points: points === null || isTodays ? 0 : (cells.attempt(() => difference('points', points)) ?? 0),
    deposit: cells.read('saldo_deposit', (cell) => difference('deposit', parseRupiah(cell))) ?? 0,
    debt: cells.attempt(() => openingDebtChange(debts, owed, dueDate)),
    owedBefore: debts.owed,
  };
}

function addCustomer({ database, session }: RequestContext, values: Given<CustomerValues> & { name: string }) {
  const id = uuidV7();
  const now = nowIso();
  insertRow(database, 'customers', { id, ...values, created_at: now, updated_at: now });
  writeAuditLog(database, session.userId, 'CREATE', 'customers', { entityId: id, after: values });
  return id;
}

function changeCustomer({ database, session }: RequestContext, stored: Customer, change: Given<CustomerValues>): void {
  const columns = Object.keys(change) as (keyof CustomerValues)[];
  if (columns.length === 0) return;
  updateWhere(database, 'customers', change, 'id = ?', [stored.id]);
  const before = Object.fromEntries(columns.map((column) => [column, stored[column]]));
  writeAuditLog(database, session.userId, 'UPDATE', 'customers', { entityId: stored.id, before, after: change });
}

/** What the customer has and owes, before and after. */
function noteBalances(
  { database }: RequestContext,
  row: ImportRow,
  stored: Customer | null,
  { points, deposit, debt, owedBefore }: OpeningChanges,
  creditLimit: number | undefined,
): void {
  const noteChange = (word: string, former: number, next: number, textOf: (amount: number) => string) =>
    noteValue(row, word, former === 0 ? '' : textOf(former), next === 0 ? '' : textOf(next));
  const ownPoints = stored && points !== 0 ? loyaltyPointsBalance(database, stored.id) : 0;
  const ownDeposit = stored && deposit !== 0 ? customerCreditBalance(database, stored.id) : 0;
  noteChange('poin', ownPoints, ownPoints + points, groupThousands);
  noteChange('saldo deposit', ownDeposit, ownDeposit + deposit, formatRupiah);
  if (debt) noteChange('saldo piutang', owedBefore, owedBefore + addedDebt(debt), formatRupiah);
  if (creditLimit !== undefined) noteChange('limit piutang', stored?.credit_limit ?? 0, creditLimit, formatRupiah);
}

/** Tells how many balances were booked. */
function saveOpening(context: RequestContext, customerId: string, { points, deposit, debt }: OpeningChanges): number {
  if (points !== 0) bookOpeningPoints(context, customerId, points);
  if (deposit !== 0) bookOpeningDeposit(context, customerId, deposit);
  if (debt !== null) saveOpeningDebt(context, customerId, debt);
  return [points !== 0, deposit !== 0, debt !== null].filter(Boolean).length;
}
