import { expect, test } from 'vitest';
import type { PushMessage } from '../platform/push-messages.ts';
import { answerWith } from '../testing/scripted-server.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { PushInbox } from './push-inbox.ts';

const approval = (order_id: unknown) => ({ type: 'workshop_approval', order_id });

test('a message brings the news, and its order to who taps it, after the sign-in if need be', () => {
  let hear: (message: PushMessage) => void = () => undefined;
  const done: string[] = [];
  const messages = {
    token: async () => null,
    watch: (listener: typeof hear) => {
      hear = listener;
    },
  };
  const inbox = new PushInbox(messages, () => done.push('sync'));
  const open = (orderId: string) => done.push(orderId);
  hear({ data: approval('o1'), isOpened: true });
  hear({ data: approval('o2'), isOpened: false });
  const leave = inbox.attend(open);
  hear({ data: approval('o3'), isOpened: true });
  leave();
  hear({ data: approval('o4'), isOpened: true });
  inbox.attend(open);
  for (const data of [approval(''), approval(4), { type: 'other', order_id: 'o5' }, {}]) hear({ data, isOpened: true });
  expect(done).toEqual(['sync', 'sync', 'o1', 'o3', 'sync', 'sync', 'o4']);
});

test('the server hears once by what it reaches a device and who works there, and when that ends', async () => {
  const store = openWorkshop();
  const asked = answerWith(store, {
    store: () => ({ token: 'secret' }),
    register: () => ({ deviceId: 'd1' }),
    'push-token': () => ({}),
  });
  await store.call.sync.enableSync('H1');
  const tell = (token: string | null) => store.call.sync.sendPushToken(token);
  for (const token of [null, 't1', 't1']) await tell(token);
  const owner = store.context.session.userId;
  workAs(store, addStaff(store, 'Joko', 'PETUGAS'));
  await tell('t1');
  workAs(store, owner);
  await store.call.sync.disableSync();
  for (const token of ['t1', 't1']) await tell(token);
  expect(asked.filter(({ what }) => what === 'push-token').map(({ json }) => json)).toEqual([
    { token: 't1', cashier: true },
    { token: 't1', cashier: false },
    { token: '' },
  ]);
});
