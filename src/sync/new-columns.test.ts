import { expect, test } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import { appIdentity } from '../core/identity.ts';
import { schemaContract } from '../core/schema/contract.ts';
import { setSyncFlag } from '../core/sync-settings.ts';
import { fileOf, openFreshDevice, startOnFile } from '../testing/test-store.ts';
import { applyPulledChanges } from './apply-changes.ts';
import { buildPushBatch } from './push-batch.ts';

test('what a later version keeps in a row outlives the time until this phone is updated, and its next change', () => {
  const phone = openFreshDevice();
  setSyncFlag(phone.database, 'enabled', '1');
  const at = '2026-01-05T02:00:00.000Z';
  const row = { code: '', created_at: at, updated_at: at };
  const rows = [
    { ...row, id: 'a', name: 'Set', rack: 'A1', places: '3', shade: 'red' },
    { ...row, id: 'b', name: 'Botol', rack: 'A1', places: null },
    { ...row, id: 'c', name: 'Dus', rack: 'A2', places: 'many' },
  ];
  applyPulledChanges(
    phone.database,
    rows.map((data) => ({ table: 'units', id: data.id, op: 'UPSERT', updatedAt: at, deviceId: 'other', data })),
  );

  const contract = schemaContract(appIdentity.app);
  const tables = contract.tables.map((table) =>
    table.name === 'units'
      ? { ...table, columns: { ...table.columns, rack: 'TEXT', places: 'INTEGER DEFAULT 1' } as const }
      : table,
  );
  const { database } = startOnFile(fileOf(phone), { ...contract, tables });
  const read = (sql: string) => database.selectAll(sql);
  expect(read('SELECT id, rack, places, updated_at FROM units ORDER BY id')).toEqual([
    { id: 'a', rack: 'A1', places: 3, updated_at: at },
    { id: 'b', rack: 'A1', places: null, updated_at: at },
    { id: 'c', rack: 'A2', places: 1, updated_at: at },
  ]);
  expect(read('SELECT row_id AS id, data_json AS kept FROM sync_row_extras ORDER BY row_id')).toEqual([
    { id: 'a', kept: '{"shade":"red"}' },
    { id: 'c', kept: '{"places":"many"}' },
  ]);
  expect(read('SELECT * FROM sync_outbox')).toEqual([]);

  updateWhere(database, 'units', { name: 'Pasang' }, "id = 'a'", []);
  expect(buildPushBatch(database).changes).toMatchObject([{ data: { name: 'Pasang', rack: 'A1', shade: 'red' } }]);
});
