import { afterEach, expect, test, vi } from 'vitest';
import type { Change, PullAnswer, PulledChange, PushAnswer, PushRequest } from '../../src/core/server-api.ts';
import { isoUtc } from '../../src/core/time.ts';
import { seededRandom } from '../../src/testing/seeded-random.ts';
import { openStore, startServer, type TestDevice } from '../testing/test-server.ts';

type Data = NonNullable<Change['data']>;

/** A phone as sync sees it: its rows, which of them wait to be sent, and how far it has read. */
class Phone {
  memory = {
    rows: new Map<string, Data>(),
    outbox: new Map<string, string>(),
    cursor: 0,
    ownMark: null as number | null,
  };
  /** How far its clock is wrong. */
  skew = 0;
  /** What the server has said that it has. */
  readonly acknowledged = new Set<string>();
  /** Requests that the network will deliver once more. */
  onTheWay: PushRequest[] = [];

  constructor(readonly device: TestDevice) {}

  private now = () => Date.now() + this.skew;

  write(id: string, value: number): void {
    const { rows, outbox } = this.memory;
    const time = isoUtc(new Date(Math.max(this.now(), timeOf(rows.get(id)?.updated_at) + 1)));
    rows.set(id, id.startsWith('customer') ? { value, updated_at: time } : { value });
    outbox.set(id, time);
  }

  delete(id: string): void {
    this.memory.rows.delete(id);
    this.memory.outbox.set(id, isoUtc(new Date(this.now())));
  }

  /** `trouble` says at each answer whether it gets lost. */
  async sync(trouble = () => false): Promise<void> {
    const { memory, device } = this;
    while (memory.outbox.size > 0) {
      const sent = [...memory.outbox].slice(0, 3);
      const changes = sent.map(([id, at]): Change => {
        const data = memory.rows.get(id) ?? null;
        return { table: 't', id, op: data ? 'UPSERT' : 'DELETE', updatedAt: String(data?.updated_at ?? at), data };
      });
      const request: PushRequest = { changes, ownMark: memory.ownMark };
      const { ownMark } = await device.ask<PushAnswer>('POST', 'sync/push', request);
      if (trouble()) this.onTheWay.push(request);
      if (trouble()) return;
      memory.ownMark = ownMark;
      for (const [id] of sent) {
        memory.outbox.delete(id);
        this.acknowledged.add(id);
      }
    }
    for (let hasMore = true; hasMore; ) {
      const query = `cursor=${memory.cursor}&limit=4&ownMark=${memory.ownMark ?? 0}`;
      const page = await device.ask<PullAnswer>('GET', `sync/pull?${query}`);
      if (trouble()) return;
      for (const change of page.changes) this.apply(change);
      memory.cursor = page.nextCursor;
      hasMore = page.hasMore;
      if (!hasMore) memory.ownMark = page.ownMark;
    }
  }

  async deliverLate(): Promise<void> {
    for (const request of this.onTheWay.splice(0)) await this.device.ask('POST', 'sync/push', request);
  }

  private apply({ id, op, updatedAt, deviceId = '', data }: PulledChange): void {
    const { rows, outbox } = this.memory;
    const local = rows.get(id);
    const isOwn = deviceId === this.device.id;
    if (isOwn && (local || outbox.has(id))) return;
    if (op === 'UPSERT' && !local && outbox.has(id)) return;
    if (local?.updated_at && !isOwn) {
      const lead = timeOf(local.updated_at) - timeOf(updatedAt);
      if (lead > 0 || (lead === 0 && deviceId <= this.device.id)) return;
    }
    if (op === 'UPSERT' && data) rows.set(id, data);
    else rows.delete(id);
  }
}

const timeOf = (text: unknown): number => Date.parse(String(text)) || 0;

afterEach(() => {
  vi.useRealTimers();
});

test.each(Array.from({ length: Number(process.env.RUNS ?? 10) }, (_, seed) => seed + 1))(
  'phones with wrong clocks, lost answers and a restored backup end with the same rows: %i',
  async (seed) => {
    const random = seededRandom(seed);
    const server = startServer();
    const first = await openStore(server);
    const phones = [new Phone(first)];
    const join = async () => {
      const device = await first.invite();
      await device.register(`H${phones.length + 1}`);
      phones.push(new Phone(device));
    };
    await join();
    const backup = { of: phones[0] as Phone, memory: structuredClone((phones[0] as Phone).memory) };
    let time = Date.parse('2026-01-01');
    for (let step = 0; step < 80; step++) {
      time += random(120_000);
      vi.setSystemTime(time);
      if (step === 40) await join();
      const phone = phones[random(phones.length)] as Phone;
      const what = random(100);
      const id = `customer ${random(6)}`;
      if (what < 35) phone.write(id, step);
      else if (what < 45) phone.write(`payment ${step}`, step);
      else if (what < 55) phone.delete(id);
      else if (what < 58) phone.skew = (random(21) - 10) * 60_000;
      else if (what < 60) Object.assign(backup, { of: phone, memory: structuredClone(phone.memory) });
      else if (what < 62) backup.of.memory = structuredClone(backup.memory);
      else if (what < 67) await Promise.all(phones.map((each) => each.sync()));
      else if (what < 72) await phone.deliverLate();
      else await phone.sync(() => random(8) === 0);
    }
    for (const phone of phones) await phone.deliverLate();
    // What one phone merges the others have yet to read.
    for (let round = 0; round < 3; round++) for (const phone of phones) await phone.sync();
    const [rows, ...others] = phones.map(({ memory }) => Object.fromEntries([...memory.rows].sort()));
    for (const other of others) expect(other).toEqual(rows);
    const payments = phones.flatMap(({ acknowledged }) => [...acknowledged].filter((id) => id.startsWith('payment')));
    expect(Object.keys(rows ?? {})).toEqual(expect.arrayContaining(payments));
  },
);
