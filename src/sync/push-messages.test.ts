import { expect, test } from 'vitest';
import type { PushMessage, PushMessages } from '../platform/push-messages.ts';
import { answerWith } from '../testing/scripted-server.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { PushInbox } from './push-inbox.ts';

const approval = (order_id: unknown) => ({ type: 'workshop_approval', order_id });
const reply = (number: unknown) => ({ type: 'support_reply', number });

test('a message brings the news, and what it is about to who taps it, after the sign-in if need be', () => {
  let hear: (message: PushMessage) => void = () => undefined;
  const done: string[] = [];
  const messages: PushMessages = {
    token: async () => null,
    launching: () => approval('o0'),
    watch: (listener) => {
      hear = listener;
    },
  };
  const inbox = new PushInbox(messages, { order: () => done.push('sync'), ticket: () => done.push('refresh') });
  const open = { order: (id: string) => done.push(id), ticket: (number: string) => done.push(number) };
  const happened = () => done.splice(0);
  const leave = inbox.attend(open);
  expect(happened()).toEqual(['o0']);
  for (const isOpened of [false, true]) {
    hear({ data: approval('o1'), isOpened });
    hear({ data: reply('TK-20260105-123456'), isOpened });
  }
  expect(happened()).toEqual(['sync', 'refresh', 'o1', 'sync', 'TK-20260105-123456']);
  leave();
  hear({ data: approval('o2'), isOpened: true });
  hear({ data: reply('TK-20260105-1234'), isOpened: true });
  expect(happened()).toEqual(['sync']);
  inbox.attend(open);
  expect(happened()).toEqual(['o2', 'TK-20260105-1234']);

  const unknown = [approval(''), approval(4), reply('TK-2026010-1234'), reply(null), { type: 'other' }, {}];
  for (const data of unknown) hear({ data, isOpened: true });
  expect(happened()).toEqual([]);
});

test('the server hears once by what it reaches a device and who works there, and when that ends', async () => {
  const store = openWorkshop();
  const asked = answerWith(store, {
    store: () => ({ token: 'secret' }),
    register: () => ({ deviceId: 'd1' }),
    'push-key': () => ({ key: 'public' }),
    'push-token': () => ({}),
  });
  expect(await store.call.sync.loadPushKey()).toBeNull();
  await store.call.sync.enableSync('H1');
  expect(await store.call.sync.loadPushKey()).toBe('public');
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
