import { beforeEach, expect, test } from 'vitest';
import { commissionRule as rule } from '../testing/test-commissions.ts';
import { addProduct, addService, withVariants } from '../testing/test-products.ts';
import { expectRefusals } from '../testing/test-sales.ts';
import { addStaff } from '../testing/test-staff.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { parseRuleValue } from './rule-value.ts';

let store: TestStore;
beforeEach(() => {
  store = openWorkshop();
});

test('rules are listed with the names of what they are for, until they are deleted', async () => {
  const { call, database } = store;
  const { saveCommissionRule, loadCommissionRules, deleteCommissionRule } = call.commissions;
  const joko = addStaff(store, 'Joko', 'PETUGAS');
  const tuneUp = addService(store, 'Tune up', 100_000);
  const { variantIds } = addProduct(
    store,
    withVariants([{ name: 'Kecil' }, { name: 'Besar' }], { name: 'Servis', itemType: 'SERVICE' }),
  );
  const [category] = database.selectAll<{ id: string; name: string }>('SELECT id, name FROM categories LIMIT 1');
  const first = await saveCommissionRule(null, rule({ staffUserId: joko, targetId: tuneUp }));
  await saveCommissionRule(null, rule({ scope: 'VARIANT', targetId: tuneUp, staffUserId: '' }));
  await saveCommissionRule(null, rule({ scope: 'VARIANT', targetId: String(variantIds[1]), active: false }));
  await saveCommissionRule(null, rule({ scope: 'CATEGORY', targetId: String(category?.id), value: 10_000 }));
  const listed = async () =>
    (await loadCommissionRules()).rules.map(({ staffName, targetName, targetId, active }) => [
      staffName,
      targetName,
      targetId !== null,
      active,
    ]);
  const others = [
    [null, 'Tune up', true, true],
    [null, 'Servis - Besar', true, false],
    [null, category?.name, true, true],
  ];
  expect(await listed()).toEqual([['Joko', null, false, true], ...others]);

  expect(await saveCommissionRule(first, rule({ type: 'AMOUNT', value: 20_000 }))).toBe(first);
  await deleteCommissionRule(first);
  expect(await listed()).toEqual(others);
  expect(
    database.selectOne(
      'SELECT value, version, deleted_at IS NOT NULL AS isDeleted FROM commission_rules WHERE id = ?',
      [first],
    ),
  ).toEqual({ value: 20_000, version: 3, isDeleted: true });
  await expect(deleteCommissionRule(first)).rejects.toThrow('Aturan komisi tidak ditemukan');
});

test('a rule that makes no sense is refused', async () => {
  let wanted = rule({ type: 'SHARE' as 'PERCENT', value: -1, scope: 'CATEGORY', staffUserId: 'x' });
  let id: string | null = 'x';
  const mend = (change: Partial<typeof wanted>) => () => {
    wanted = { ...wanted, ...change };
  };
  await expectRefusals(store, () => store.call.commissions.saveCommissionRule(id, wanted), [
    ['INVALID', 'Aturan komisi tidak valid', mend({ type: 'PERCENT' })],
    ['INVALID', 'Nilai komisi tidak boleh negatif', mend({ value: 10_001 })],
    ['INVALID', 'Persentase komisi maksimal 100%', mend({ value: 10_000 })],
    ['INVALID', 'Pilih kategori', mend({ scope: 'VARIANT', targetId: 'x' })],
    ['INVALID', 'Pilih produk / layanan', mend({ scope: 'ALL' })],
    ['NOT_FOUND', 'Staf tidak ditemukan', mend({ staffUserId: null })],
    [
      'NOT_FOUND',
      'Aturan komisi tidak ditemukan',
      () => {
        id = null;
      },
    ],
  ]);
});

test.each([
  ['12,5', 1250, null],
  ['12.5', 1250, 125],
  ['100', 10_000, 100],
  ['100,01', null, null],
  ['-1', null, null],
  ['5.000', 500, 5000],
  [' ', null, null],
])('"%s" typed as the value of a rule', (text, percent, amount) => {
  expect([parseRuleValue(text, 'PERCENT'), parseRuleValue(text, 'AMOUNT')]).toEqual([percent, amount]);
});
