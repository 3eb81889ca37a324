import { beforeEach, expect, test } from 'vitest';
import { accountBalance } from '../../cash/cash-accounts.ts';
import { autoMergeCustomers } from '../../customers/auto-merge.ts';
import { customerCreditBalance } from '../../customers/store-credit.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { addDebtContact, addLinkRequest, addReceivable } from '../../testing/test-debts.ts';
import { addSupplier } from '../../testing/test-purchases.ts';
import { expectRefusals, storedData } from '../../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';

let store: TestStore;
let tono: string;
let contactId: string;

beforeEach(() => {
  store = openWorkshop();
  tono = addCustomer(store, 'Tono', { phone: '0812-3456-7890' });
  contactId = addDebtContact(store, { customer_id: tono });
});

const waiting = async () => (await store.call.receivables.pendingDebtLinkRequests()).map(({ id }) => id);
const payloadOf = (requestId: string) => {
  const request = store.database.selectOne<{ json: string; version: number }>(
    'SELECT payload_json AS json, version FROM utang_link_requests WHERE id = ?',
    [requestId],
  );
  return { ...JSON.parse(request?.json ?? ''), version: request?.version };
};

test('a transfer that was proved pays the oldest debts first', async () => {
  const { call, database } = store;
  const { decideTransferProof } = call.receivables;
  const newer = addReceivable(store, tono, { at: '2026-02-01', amount: 80_000 });
  const older = addReceivable(store, tono, { at: '2026-01-01', amount: 100_000 });
  const proof = addLinkRequest(store, contactId, 'PROOF', { amount: 150_000, payload: { note: 'BCA', more: 1 } });
  expect(await call.receivables.pendingDebtLinkRequests()).toMatchObject([
    { id: proof, contactName: 'Tono', kind: 'PROOF', amount: 150_000, note: 'BCA' },
  ]);

  expect(await decideTransferProof(proof, true)).toBe(30_000);
  const debts = database.selectAll('SELECT id, paid_amount, status FROM receivables ORDER BY at');
  expect(debts).toEqual([
    { id: older, paid_amount: 100_000, status: 'PAID' },
    { id: newer, paid_amount: 50_000, status: 'OPEN' },
  ]);
  expect(accountBalance(database, 'utang-bank')).toBe(150_000);
  expect(payloadOf(proof)).toMatchObject({ decision: 'ACCEPTED', acceptedAmount: 150_000, more: 1, version: 2 });
  await expect(decideTransferProof(proof, true)).rejects.toMatchObject({
    code: 'DECIDED',
    message: 'Bukti ini sudah diputuskan.',
  });

  const rest = addLinkRequest(store, contactId, 'PROOF', { amount: 30_000 });
  expect(await decideTransferProof(rest, true)).toBe(0);
  expect(await waiting()).toEqual([]);
});

test('a transfer that is a little too much is taken whole after a question, and the rest is the balance', async () => {
  const { call, database } = store;
  const debts = [addReceivable(store, tono, { amount: 100_000 }), addReceivable(store, tono, { amount: 50_000 })];
  const proof = addLinkRequest(store, contactId, 'PROOF', { amount: 151_000 });
  const accept = (isExcessAgreed?: boolean) => call.receivables.decideTransferProof(proof, true, '', isExcessAgreed);
  await expect(accept()).rejects.toMatchObject({ code: 'OVERPAY' });
  expect(await accept(true)).toBe(0);
  expect(database.selectAll("SELECT id FROM receivables WHERE status = 'PAID'")).toHaveLength(debts.length);
  expect(accountBalance(database, 'utang-bank')).toBe(151_000);
  expect(customerCreditBalance(database, tono)).toBe(1000);
});

test('what is no payment of these debts is refused and goes on waiting', async () => {
  const { decideTransferProof } = store.call.receivables;
  const proofOf = (amount: number | null) => addLinkRequest(store, contactId, 'PROOF', { amount });
  const [nothing, tooMuch, more] = [proofOf(null), proofOf(1_000_000_000), proofOf(100_001)] as const;
  let proof = 'gone';
  let accept = true;
  const next = (id: string) => () => {
    proof = id;
  };
  await expectRefusals(store, () => decideTransferProof(proof, accept, ' '), [
    ['NOT_FOUND', 'Bukti transfer tidak ditemukan', next(addLinkRequest(store, null, 'PROOF'))],
    ['NOT_FOUND', 'Kontak tidak ditemukan', next(nothing)],
    ['AMOUNT_INVALID', 'Jumlah harus lebih dari 0', next(tooMuch)],
    ['AMOUNT_TOO_BIG', 'Jumlah paling banyak Rp999.999.999', next(more)],
    ['NOTHING_OPEN', 'Tidak ada sisa utang', () => addReceivable(store, tono)],
    [
      'OVERPAY',
      'Lebih Rp1 dari sisa. Catat sebagai utang saya ke dia?',
      () => {
        accept = false;
      },
    ],
    ['VALIDATION', 'Tulis alasan menolak (mis. belum masuk di rekening).', () => 0],
  ]);
  expect(await waiting()).toEqual([nothing, tooMuch, more]);
  expect(await decideTransferProof(more, false, 'x'.repeat(250))).toBe(100_000);
  expect(payloadOf(more)).toMatchObject({ decision: 'REJECTED', reason: 'x'.repeat(200) });
});

test('who asks to be forgotten leaves no name behind, but the debt', async () => {
  const { call, database } = store;
  const person = { email: 'tono@rahasia.id', address: 'Jl. Rahasia', notes: 'Rahasia', birth_date: '1990-05-31' };
  // The same person came a second time under the same number, and once more as somebody who sells to the workshop.
  const again = addCustomer(store, 'Pak Tono Rahasia', { phone: '081234567890', ...person });
  const debt = addReceivable(store, again);
  addDebtContact(store, { customer_id: again, nickname: 'Tono Rahasia', phone_last4: '7890', track_code: 'rahasia' });
  autoMergeCustomers(database, { full: true });
  const supplier = { contactName: 'Tono Rahasia', phone: '0812-3456-7890', email: 'tono@rahasia.id' };
  const supplierId = addSupplier(store, {
    name: 'Toko Rahasia',
    address: 'Jl. Rahasia',
    notes: 'Rahasia',
    ...supplier,
  });
  database.execute('UPDATE utang_contacts SET supplier_id = ? WHERE id = ?', [supplierId, contactId]);
  await call.receivables.prepareReceivableReminder(debt, true);
  const [other, asked] = [addLinkRequest(store, contactId, 'ERASE'), addLinkRequest(store, contactId, 'ERASE')];

  expect(await call.receivables.eraseDebtContactData(contactId, asked)).toBe(100_000);
  expect([payloadOf(other), payloadOf(asked)]).toMatchObject([
    { decision: 'DONE', answered: false },
    { decision: 'DONE', answered: true },
  ]);
  expect(await waiting()).toEqual([]);
  // The log of who did what is kept for the owner, and what was sent by now too.
  const left = storedData(store).filter(([table]) => !['audit_logs', 'sync_outbox'].includes(String(table)));
  expect(JSON.stringify(left)).not.toMatch(/rahasia|3456-?7890|"7890"|1990-05-31/i);
  expect(await call.receivables.getReceivableDetail(debt)).toMatchObject({
    receivable: { customerName: 'Kontak (dihapus)', amount: 100_000 },
    phone: null,
    debtBook: null,
  });
});

test('who does not agree is not reminded until it was talked over', async () => {
  const { call, database } = store;
  const debt = addReceivable(store, tono);
  addLinkRequest(store, contactId, 'AGREE', { at: '2026-01-01' });
  addLinkRequest(store, contactId, 'DISAGREE', { at: '2026-01-02', payload: { reason: 'Sudah bayar' } });
  database.execute("UPDATE utang_contacts SET disputed_at = '2026-01-02'");
  const panel = async () => (await call.receivables.getReceivableDetail(debt)).debtBook;
  expect(await panel()).toMatchObject({ isDisputed: true, agreement: { agreed: false, reason: 'Sudah bayar' } });
  const remind = () => call.receivables.prepareReceivableReminder(debt, true);
  await expect(remind()).rejects.toMatchObject({ code: 'DISPUTED' });
  await call.receivables.markDebtDiscussed(contactId);
  expect(await panel()).toMatchObject({ isDisputed: false });
  await remind();
});
