import { expect, test } from 'vitest';
import type { Change } from '../../src/core/server-api/sync.ts';
import { type LoggedRow, takeChange } from './logged-row.ts';

const at = (second: number, millisecond = 0) => `2026-01-01T00:00:0${second}.00${millisecond}Z`;

/** A row that tells when it was changed, one that doesn't, and the end of both. */
const customer = (name: string, second: number) => change({ name, updated_at: at(second) }, second);
const payment = (note: string, second: number) => change({ note }, second);
const sale = (status: string, second: number) => ({
  ...change({ status, updated_at: at(second) }, second),
  table: 'sales',
});
/** One whose parts may be changed apart. */
const order = (data: object, second: number, changedAt?: Change['changedAt']): Change => ({
  ...change({ ...data, updated_at: at(second) }, second),
  table: 'service_orders',
  changedAt,
});
const drawer = (user: string, second: number) => ({
  ...change({ user_id: user, opened_at: at(second), updated_at: at(second) }, second),
  table: 'shifts',
});
/** Goods that two devices may move, once. */
const movement = (happened: number, second: number): Change => ({
  ...change({ at: at(happened) }, second),
  table: 'stock_movements',
});
/** Goods that came from another outlet: this is only ever filled in. */
const received = (received_qty_milli: number, second: number): Change => ({
  ...change({ received_qty_milli }, second),
  table: 'stock_transfer_items',
});
const deletion = (second: number) => change(null, second);
const change = (data: Change['data'], second: number): Change => ({
  table: 't',
  id: 'r',
  op: data ? 'UPSERT' : 'DELETE',
  updatedAt: at(second),
  data,
});

type Sent = ['A' | 'B', Change];

test.each<[string, Sent[], 'taken' | 'stale' | 'repeat', Partial<LoggedRow>]>([
  ['the first version', [['A', customer('x', 1)]], 'taken', { deviceId: 'A', updatedAt: at(1) }],
  [
    'the same once more',
    [
      ['A', customer('x', 1)],
      ['A', customer('x', 1)],
    ],
    'repeat',
    { deviceId: 'A' },
  ],
  [
    'what another device has seen happen before',
    [
      ['A', movement(1, 1)],
      ['B', movement(2, 3)],
    ],
    'stale',
    { data: { at: at(1) } },
  ],
  [
    'what happened before another device saw it',
    [
      ['A', movement(2, 2)],
      ['B', movement(1, 1)],
    ],
    'taken',
    { data: { at: at(1) } },
  ],
  [
    'an older version from a restored backup',
    [
      ['A', customer('new', 2)],
      ['A', customer('old', 1)],
    ],
    'stale',
    { data: { name: 'new', updated_at: at(2) }, updatedAt: at(2), deviceId: null },
  ],
  [
    'an older version of another device',
    [
      ['A', customer('new', 2)],
      ['B', customer('old', 1)],
    ],
    'stale',
    { data: { name: 'new', updated_at: at(2) }, updatedAt: at(2), deviceId: null },
  ],
  [
    'a version of the same moment',
    [
      ['A', customer('x', 1)],
      ['B', customer('y', 1)],
    ],
    'stale',
    { data: { name: 'x', updated_at: at(1, 1) }, updatedAt: at(1, 1), deviceId: null },
  ],
  [
    'a row without a time, from a device whose clock is slow',
    [
      ['A', payment('x', 5)],
      ['B', payment('y', 1)],
    ],
    'taken',
    { data: { note: 'y' }, updatedAt: at(5, 1), deviceId: 'B' },
  ],
  [
    'an old version that arrives again after another device’s',
    [
      ['A', payment('x', 5)],
      ['B', payment('y', 1)],
      ['A', payment('x', 5)],
    ],
    'stale',
    { data: { note: 'y' }, deviceId: 'B' },
  ],
  [
    'goods that were received, from who has only heard of it',
    [
      ['A', received(0, 5)],
      ['A', received(3000, 1)],
    ],
    'taken',
    { data: { received_qty_milli: 3000 } },
  ],
  [
    'a delete by a slow clock',
    [
      ['A', customer('x', 5)],
      ['B', deletion(1)],
    ],
    'taken',
    { op: 'DELETE', data: null, updatedAt: at(5, 1), deviceId: 'B' },
  ],
  [
    'an old delete that arrives again after a new row',
    [
      ['A', deletion(1)],
      ['B', customer('x', 2)],
      ['A', deletion(1)],
    ],
    'stale',
    { op: 'UPSERT', deviceId: 'B' },
  ],
  [
    'a later version of a sale that was voided',
    [
      ['A', sale('VOIDED', 1)],
      ['B', sale('COMPLETED', 2)],
    ],
    'stale',
    { data: { status: 'VOIDED', updated_at: at(2, 1) }, deviceId: null },
  ],
  [
    'a void that is earlier than another device’s version',
    [
      ['A', sale('COMPLETED', 2)],
      ['B', sale('VOIDED', 1)],
    ],
    'taken',
    { data: { status: 'VOIDED', updated_at: at(2, 1) }, deviceId: null },
  ],
  [
    'a drawer that another device has opened before',
    [
      ['A', drawer('ani', 1)],
      ['B', drawer('budi', 2)],
    ],
    'taken',
    { data: { user_id: 'budi', opened_at: at(1), updated_at: at(2, 1) }, deviceId: null },
  ],
  [
    'a change of one part, made before another device’s change of another',
    [
      ['A', order({ status: 'IN_PROGRESS', details_json: '{"km":1}' }, 1)],
      ['B', order({ status: 'APPROVED', details_json: '{"km":2}' }, 3, { 'details_json.km': at(3) })],
      [
        'A',
        order({ status: 'READY', details_json: '{"km":1,"note":"x"}' }, 2, {
          status: at(2),
          'details_json.note': at(2),
        }),
      ],
    ],
    'taken',
    { data: { status: 'READY', details_json: '{"km":2,"note":"x"}', updated_at: at(3, 2) }, deviceId: null },
  ],
  [
    'a change from a version that knows apart what is changed together here',
    [
      ['A', order({ status: 'READY', ready_at: at(1) }, 1)],
      ['B', order({ status: 'READY', ready_at: at(2) }, 2, { ready_at: at(2) })],
    ],
    'taken',
    { data: { status: 'READY', ready_at: at(2), updated_at: at(2) }, deviceId: 'B' },
  ],
  [
    'a change of a part, from a version that knows parts where this one knows none',
    [
      ['A', customer('x', 1)],
      ['B', { ...customer('y', 2), changedAt: { name: at(2) } }],
    ],
    'taken',
    { data: { name: 'y', updated_at: at(2) }, updatedAt: at(2), deviceId: 'B' },
  ],
  [
    'a later version of an order that was cancelled, with another part',
    [
      ['A', order({ status: 'CANCELLED', note: '' }, 1)],
      ['B', order({ status: 'READY', note: 'x' }, 2, { status: at(2), note: at(2) })],
    ],
    'taken',
    { data: { status: 'CANCELLED', note: 'x', updated_at: at(2, 1) } },
  ],
  [
    'a whole order from who hasn’t heard of its payment',
    [
      ['A', order({ sale_id: 's', note: '' }, 1)],
      ['B', order({ sale_id: null, note: 'x' }, 2)],
    ],
    'taken',
    { data: { sale_id: 's', note: 'x', updated_at: at(2, 1) } },
  ],
  [
    'an order whose payment was taken back',
    [
      ['A', order({ sale_id: 's', note: '' }, 1)],
      ['B', order({ sale_id: null, note: '' }, 2, { sale_id: at(2) })],
    ],
    'taken',
    { data: { sale_id: null, note: '', updated_at: at(2) } },
  ],
  [
    'a change to a version that the log has lost',
    [
      ['A', order({ status: 'RECEIVED', note: '' }, 1)],
      ['B', { ...order({ status: 'READY', note: 'x' }, 4, { note: at(4) }), formerAt: at(3) }],
    ],
    'taken',
    { data: { status: 'READY', note: 'x', updated_at: at(4) }, deviceId: 'B' },
  ],
  [
    'what a phone knows of an order that one without such a column has changed since',
    [
      ['A', order({ note: 'x' }, 2)],
      ['B', order({ note: '', told_bill: 'b' }, 1, { told_bill: at(1) })],
    ],
    'taken',
    { data: { note: 'x', told_bill: 'b', updated_at: at(2, 1) }, deviceId: null },
  ],
  [
    'a payment that has come from a phone without such a column',
    [
      ['A', change({ note: '', location_id: 'l' }, 1)],
      ['B', payment('x', 2)],
    ],
    'taken',
    { data: { note: 'x', location_id: 'l' }, deviceId: null },
  ],
  [
    'a change to a row that was deleted',
    [
      ['A', deletion(1)],
      ['B', { ...order({ note: 'x' }, 2, { note: at(2) }), table: 't' }],
    ],
    'stale',
    { op: 'DELETE', data: null },
  ],
  [
    'the same from a backup in which the row had just been written',
    [
      ['A', deletion(2)],
      ['B', { ...order({ note: 'x' }, 3, { '*': at(1), note: at(3) }), table: 't' }],
    ],
    'stale',
    { op: 'DELETE', data: null },
  ],
])('%s', (_, sent, verdict, expected) => {
  let logged: LoggedRow | undefined;
  let result: ReturnType<typeof takeChange> = null;
  for (const [index, [deviceId, sentChange]] of sent.entries()) {
    result = takeChange(logged, sentChange, deviceId, index + 1);
    logged = result?.row ?? logged;
  }
  expect(result === null ? 'repeat' : result.isStale ? 'stale' : 'taken').toBe(verdict);
  // Whatever isn't a repeat goes out to all devices again.
  expect(logged).toMatchObject({ ...expected, seq: verdict === 'repeat' ? sent.length - 1 : sent.length });
});
