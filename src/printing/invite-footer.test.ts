import { expect, test } from 'vitest';
import { expectRefusals } from '../testing/test-sales.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { appendInviteFooter } from './invite-footer.ts';

test('papers for customers end with the invitation until the owner switches it off', async () => {
  const store = openWorkshop();
  const { call } = store;
  const footer = (surface: 'struk' | 'teks') =>
    appendInviteFooter(store.context, [], surface, 32).map(({ text }) => text);
  const sentence = 'Usahamu juga bisa pakai Kovani.';
  expect(footer('struk')).toEqual(['', sentence, 'kovani.example/bengkel']);
  expect(footer('teks')).toEqual(['', sentence, 'https://kovani.example/bengkel']);

  await call.printing.setInviteFooterShown(false);
  expect(footer('struk')).toEqual([]);
  workAs(store, addStaff(store, 'Citra', 'ADMIN'));
  await expectRefusals(store, () => call.printing.setInviteFooterShown(true), [
    ['FORBIDDEN', 'Hanya Pemilik yang bisa mengubah setelan ini.', () => undefined],
  ]);
});
