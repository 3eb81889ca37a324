import * as v from 'valibot';
import { beforeEach, expect, test, vi } from 'vitest';
import { updateWhere } from '../core/database/rows.ts';
import { requireRequestContext } from '../core/request-context.ts';
import { readSetting, writeSetting } from '../core/settings.ts';
import { nowIso } from '../core/time.ts';
import { addCustomer } from '../testing/test-customers.ts';
import { addOrder } from '../testing/test-orders.ts';
import { openWorkshop, type TestStore } from '../testing/test-store.ts';
import { addVehicle } from '../testing/test-vehicles.ts';
import { enqueueOutgoingMessages, type NewMessage } from './outgoing-messages.ts';
import { runWhatsAppRelay, sendByRelay } from './whatsapp-relay.ts';

type Result = { status?: string; error?: string };

let store: TestStore;
/** What becomes of a message by its text. Without an answer the server is out of reach. */
let answer: ((body: string) => Result | undefined) | { code: string } | undefined;
let sent: string[];
beforeEach(() => {
  vi.setSystemTime('2026-03-02T01:00:00Z');
  store = openWorkshop();
  sent = [];
  writeSetting(store.database, 'server.access', { token: 'secret' });
  writeSetting(store.database, 'whatsapp.relay', { enabled: true });
  store.server.answer = async (address, { body }) => {
    if (!address.endsWith('/send') || !answer) throw new Error('out of reach');
    if ('code' in answer) return Response.json(answer, { status: 409 });
    const { messages } = JSON.parse(String(body)) as { messages: { id: string; body: string }[] };
    sent.push(...messages.map((message) => message.body));
    const results = messages.flatMap((message) => {
      const result = (answer as (body: string) => Result | undefined)(message.body);
      return result ? [{ id: message.id, ...result }] : [];
    });
    return Response.json({ results });
  };
});

const write = (...bodies: string[]) =>
  enqueueOutgoingMessages(
    store.database,
    bodies.map((body) => ({ to: '0812-3456-7890', body, refType: 'service_order', refId: 'o1' })),
  );
const run = () => runWhatsAppRelay(store.services);
const messages = () => store.database.selectAll('SELECT status, error FROM outgoing_messages ORDER BY created_at, id');
const pass = (seconds: number) => vi.setSystemTime(Date.now() + seconds * 1000);

test('what staff are told is on its way leaves at once', async () => {
  answer = () => ({ status: 'SENT' });
  const message = { to: '0812-3456-7890', body: 'Motor siap', refType: 'service_order', refId: 'o1' } as const;
  expect(sendByRelay(requireRequestContext(store.services), message)).toBe(true);
  await expect.poll(messages).toEqual([{ status: 'SENT', error: null }]);
});

test('a second tap sends nothing twice, and who writes again later does', async () => {
  answer = () => ({ status: 'SENT' });
  for (const seconds of [0, 1, 60]) {
    vi.setSystemTime(Date.now() + seconds * 1000);
    write('Estimasi');
    await run();
  }
  expect(sent).toHaveLength(2);
});

test('each message gets what the server says of it', async () => {
  write('sent', 'refused', 'busy', 'forgotten');
  const said: Record<string, Result> = {
    sent: { status: 'SENT' },
    refused: { status: 'FAILED', error: 'x'.repeat(600) },
    busy: { status: 'RETRY', error: 'Sibuk' },
  };
  answer = (body) => said[body];
  await run();
  expect(messages()).toEqual([
    { status: 'SENT', error: null },
    { status: 'FAILED', error: `#1 ${'x'.repeat(497)}` },
    { status: 'PENDING', error: '#1 Sibuk' },
    { status: 'PENDING', error: '#1 gagal' },
  ]);
});

test('a message rests longer after each failure, and fails with the fifth until somebody sends it again', async () => {
  answer = undefined;
  write('Motor siap');
  const tries: number[] = [];
  for (let seconds = 0; seconds < 3600; seconds += 10) {
    const before = messages();
    await run();
    if (JSON.stringify(messages()) !== JSON.stringify(before)) tries.push(seconds);
    pass(10);
  }
  expect(tries).toEqual([0, 30, 150, 750, 2550]);
  const error = '#5 Server tidak bisa dihubungi. Periksa koneksi internet lalu coba lagi.';
  expect(messages()).toEqual([{ status: 'FAILED', error }]);
  expect(await store.call.sync.loadMessageCounts()).toEqual({ pending: 0, sent: 0, failed: 1 });

  answer = () => ({ status: 'SENT' });
  await store.call.sync.resendFailedMessages();
  expect(await store.call.sync.loadMessageCounts()).toEqual({ pending: 0, sent: 1, failed: 0 });
});

test('twenty go at once, the oldest first, and no message goes with two runs', async () => {
  write(...Array.from({ length: 21 }, (_, index) => `${index}`));
  answer = () => ({ status: 'SENT' });
  await Promise.all([run(), run()]);
  expect(sent).toEqual(Array.from({ length: 20 }, (_, index) => `${index}`));
});

test('a reminder that found no connection by day rests at night', async () => {
  const message = { to: '0812-3456-7890', refId: '1' };
  enqueueOutgoingMessages(store.database, [
    { ...message, body: 'Waktunya servis', refType: 'vehicle' },
    { ...message, body: 'Motor siap', refType: 'service_order' },
  ]);
  answer = () => ({ status: 'SENT' });
  vi.setSystemTime('2026-03-02T14:00:00Z');
  await run();
  expect(sent).toEqual(['Motor siap']);
  vi.setSystemTime('2026-03-03T00:00:00Z');
  await run();
  expect(sent).toEqual(['Motor siap', 'Waktunya servis']);
});

test('nobody reads that a vehicle is ready or due which was fetched or served before the message could leave', async () => {
  answer = undefined;
  const vehicleId = addVehicle(store, {});
  const fetched = addOrder(store);
  const waiting = addOrder(store);
  const about = (refType: NewMessage['refType'], refId: string, body: string) => ({
    to: '0812-3456-7890',
    refType,
    refId,
    body,
  });
  enqueueOutgoingMessages(store.database, [
    about('service_order', fetched, 'Siap diambil'),
    about('service_order', waiting, 'Juga siap'),
    about('vehicle', vehicleId, 'Waktunya servis'),
  ]);
  await run();
  pass(3600);
  updateWhere(store.database, 'service_orders', { status: 'PICKED_UP', picked_up_at: nowIso() }, 'id = ?', [fetched]);
  addOrder(store, { details: { vehicleId } });
  // A part that was paid before comes later than the vehicle has left.
  pass(3600);
  enqueueOutgoingMessages(store.database, [about('service_order', fetched, 'Part sudah datang')]);
  answer = () => ({ status: 'SENT' });
  await run();
  expect(sent).toEqual(['Juga siap', 'Part sudah datang']);
});

test('nobody is told to fetch a vehicle that is worked on again, and only once when it is ready again', async () => {
  answer = undefined;
  const { changeServiceOrderStatus } = store.call.serviceOrders;
  const customer_id = addCustomer(store, 'Siti', { phone: '0812-3456-7890' });
  const order = addOrder(store, { customer_id, status: 'IN_PROGRESS' });
  await changeServiceOrderStatus(order, 'READY');
  await run();
  pass(60);
  await changeServiceOrderStatus(order, 'IN_PROGRESS');
  answer = () => ({ status: 'SENT' });
  await run();
  expect(sent).toEqual([]);
  answer = undefined;
  for (const status of ['READY', 'IN_PROGRESS', 'READY'] as const) {
    pass(60);
    await changeServiceOrderStatus(order, status);
  }
  await run();
  pass(60);
  answer = () => ({ status: 'SENT' });
  await run();
  expect(sent).toEqual([expect.stringContaining('SIAP DIAMBIL')]);
});

test('when the sending was switched off on another device, messages wait untouched', async () => {
  write('Motor siap');
  answer = { code: 'WHATSAPP_DISABLED' };
  await run();
  expect(messages()).toEqual([{ status: 'PENDING', error: null }]);
  expect(readSetting(store.database, 'whatsapp.relay', v.looseObject({}))).toMatchObject({ enabled: false });
  answer = () => ({ status: 'SENT' });
  await run();
  expect(sent).toEqual([]);
});
