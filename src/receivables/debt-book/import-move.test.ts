import { createHash } from 'node:crypto';
import { beforeEach, expect, test } from 'vitest';
import type { Row } from '../../core/schema/contract.ts';
import { readMeta } from '../../core/settings.ts';
import { addCustomer } from '../../testing/test-customers.ts';
import { expectRefusals } from '../../testing/test-sales.ts';
import { openWorkshop, type TestStore } from '../../testing/test-store.ts';
import { importDebtBookMove } from './import-move.ts';
import { checkDebtBookMoveFile, type DebtMovePlan, debtMoveSummaryText, moveFilePlan } from './move-file.ts';

const at = '2026-01-05T03:00:00.000Z';
const debt = { customer_id: 'siti', at, amount: 75_000, created_at: at, updated_at: at };
const content = {
  book: { id: 'book' },
  format: 'kovani-utang-move',
  schema: 1,
  settings: { utang: { mode: 'USAHA' } },
  tables: {
    customers: [{ id: 'siti', code: 'P1', name: 'Siti "Warung"\n', created_at: at, updated_at: at, of_another_app: 1 }],
    utang_books: [{ id: 'book', name: 'Warung', moved_at: at, moved_to: 'POS', created_at: at, updated_at: at }],
    receivables: [
      { id: 'first', number: 'AR-20240501-17', ...debt },
      { id: 'second', number: 'AR-20240502-1', ...debt },
    ],
  },
};
/** As the debt-book app seals it: this content's keys stand in their order, but for those of its rows. */
const sealed = (file: object) => ({ ...file, sha256: createHash('sha256').update(canonical(file)).digest('hex') });
const canonical = (value: unknown): string =>
  JSON.stringify(value, (_, part) =>
    part && typeof part === 'object' && !Array.isArray(part)
      ? Object.fromEntries(
          Object.keys(part)
            .sort()
            .map((key) => [key, part[key]]),
        )
      : part,
  );
const file = sealed(content);
const bytesOf = (value: unknown) => new TextEncoder().encode(JSON.stringify(value));

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

test.each([
  ['OK', file],
  ['OK', Object.fromEntries(Object.entries(file).reverse())],
  ['OK', sealed({ ...content, schema: 0 })],
  ['SCHEMA_NEWER', sealed({ ...content, schema: 2 })],
  ['SCHEMA_NEWER', sealed({ format: content.format })],
  ['HASH_BAD', { ...file, sha256: file.sha256.toUpperCase() }],
  ['HASH_BAD', { ...file, book: { id: 'other' } }],
  ['HASH_BAD', sealed({ ...content, format: 'other' })],
  ['HASH_BAD', [file]],
  ['HASH_BAD', null],
])('a move file is %s', (code, value) => {
  expect(checkDebtBookMoveFile(value)).toMatchObject({ code, ok: code === 'OK' });
});

test('every file is refused for now, and nothing is written', async () => {
  const broken = 'Berkas pindahan rusak atau sudah diubah. Buat ulang berkas dari Kovani Zire Rizur.';
  let bytes = Uint8Array.of(0xff);
  await expectRefusals(store, () => importDebtBookMove(store.context, bytes), [
    ['HASH_BAD', broken, () => (bytes = bytesOf(file))],
    ['NOT_POS', 'Data Kovani Zire Rizur baru bisa dipindah ke Kovani POS.', () => undefined],
  ]);
});

test('a book that may come in is there with its debts, under numbers that are free', () => {
  const { database, context } = store;
  const budi = addCustomer(store, 'Budi');
  for (const [id, number] of [
    ['here', 'AR-20240501-17'],
    ['here too', 'AR-20240501-17-BU'],
  ]) {
    const values = [id, number, budi, at, at, at] as string[];
    database.execute(
      'INSERT INTO receivables (id, number, customer_id, at, created_at, updated_at) VALUES (?, ?, ?, ?, ?, ?)',
      values,
    );
  }
  const plan = (bytes: Uint8Array): DebtMovePlan => ({
    ...moveFilePlan(bytes),
    ...{ ok: true, code: 'OK', bookName: 'Warung', contactCount: 1, receivablesTotal: 150_000, summary: { insert: 4 } },
  });
  expect(debtMoveSummaryText(plan(bytesOf(file)))).toBe('Warung: 1 kontak. Piutang Rp150.000, utang ke pemasok Rp0.');
  expect(importDebtBookMove(context, bytesOf(file), plan)).toEqual({ insert: 4, renumbered: 1 });
  const moved = database.selectAll<Row<'receivables'>>("SELECT * FROM receivables WHERE customer_id = 'siti'");
  expect(moved.map(({ number }) => number)).toEqual(['AR-20240501-17-BU2', 'AR-20240502-1']);
  expect(database.selectOne('SELECT moved_at, moved_to FROM utang_books')).toEqual({ moved_at: null, moved_to: null });
  expect(database.selectOne("SELECT value FROM counters WHERE key = 'AR:2024-05-01'")).toEqual({ value: 17 });
  expect(JSON.parse(readMeta(database, 'utangMove') ?? '')).toMatchObject({
    renumbered: { first: 'AR-20240501-17-BU2' },
    inserted: { customers: ['siti'] },
  });
  // What is here already stays as it is.
  expect(importDebtBookMove(context, bytesOf(file), plan)).toEqual({ insert: 4, renumbered: 0 });
});
