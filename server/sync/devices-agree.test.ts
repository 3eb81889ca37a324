/*
 * Simulates phones that sync through a test server while their clocks are wrong, answers get lost,
 * requests arrive twice and backups are restored. Each Phone writes to its own memory and outbox,
 * and sync pushes the outbox before it pulls what is new. After 80 random steps all phones sync
 * until they have read everything. They must then hold the same rows, and what the server
 * acknowledged may only have given way to later changes.
 */
import { expect, test, vi } from 'vitest';
import type { Change, PullAnswer, PulledChange, PushAnswer, PushRequest } from '../../src/core/server-api/sync.ts';
import { isoUtc } from '../../src/core/time.ts';
import { seededRandom } from '../../src/testing/seeded-random.ts';
import { openStore, startServer, type TestDevice } from '../testing/test-server.ts';

type Data = NonNullable<Change['data']>;
/**
 * The times of a row's changes that wait to be sent: at is the latest, changedAt has one for each
 * column or one under * for the whole row, and formerAt is the row's time before the first of
 * them.
 */
type Unsent = { at: string; changedAt: Record<string, string>; formerAt?: string };

/** A phone as sync sees it: its rows, what of them waits to be sent, and how far it has read. */
class Phone {
  /**
   * All that a backup holds, in one object that can be cloned and put back. What lies outside it
   * outlives a restore, such as the server's acknowledgements and the requests still on their way.
   */
  memory = {
    rows: new Map<string, Data>(),
    outbox: new Map<string, Unsent>(),
    cursor: 0,
    ownMark: null as number | null,
    sentAt: '',
  };
  /** How far its clock is wrong. */
  skew = 0;
  /** What the server has said that it has: rows, and the time of each column's change. */
  readonly acknowledged = new Map<string, Unsent>();
  /** Requests that the network will deliver once more. */
  onTheWay: PushRequest[] = [];

  constructor(readonly device: TestDevice) {}

  private now = () => Date.now() + this.skew;
  /**
   * At least a millisecond after each given time, even on a clock that is behind: if the row says
   * 10:05:00.000 and the clock 10:00, the change gets 10:05:00.001.
   */
  private after = (...times: unknown[]) =>
    isoUtc(new Date(Math.max(this.now(), ...times.map((time) => timeOf(time) + 1))));

  /** A customer's column, or a whole payment. */
  write(id: string, column: string, value: number): void {
    const isCustomer = id.startsWith('customers');
    const row = this.memory.rows.get(id);
    // A payment has no updated_at of its own, so its time has to follow the latest that this phone
    // has sent.
    const at = isCustomer ? this.after(row?.updated_at) : this.after(this.memory.sentAt);
    this.memory.rows.set(id, {
      ...(row ?? { name: null, phone: null }),
      [column]: `${value} at ${at}`,
      ...(isCustomer && { updated_at: at }),
    });
    this.note(id, at, row && isCustomer ? column : '*', row?.updated_at as string);
  }

  delete(id: string): void {
    const row = this.memory.rows.get(id);
    if (row && this.memory.rows.delete(id)) this.note(id, this.after(row.updated_at, this.memory.sentAt), '*');
  }

  private note(id: string, at: string, part: string, formerAt?: string): void {
    // Further changes keep the first formerAt, as the server hasn't seen any of the states in
    // between.
    const known = this.memory.outbox.get(id) ?? { formerAt, changedAt: {} };
    this.memory.outbox.set(id, { ...known, at, changedAt: { ...known.changedAt, [part]: at } });
  }

  /** `trouble` says at each answer whether it gets lost. */
  async sync(trouble = () => false): Promise<void> {
    const { memory, device } = this;
    while (memory.outbox.size > 0) {
      // Three rows at a time, so a sync can also break off with part of the outbox sent.
      const sent = [...memory.outbox].slice(0, 3);
      const changes = sent.map(([id, { at, changedAt, formerAt }]): Change => {
        const data = memory.rows.get(id) ?? null;
        const table = String(id.split(' ')[0]);
        if (!data) return { table, id, op: 'DELETE', updatedAt: at, data };
        if (!data.updated_at) return { table, id, op: 'UPSERT', updatedAt: at, data };
        return { table, id, op: 'UPSERT', updatedAt: String(data.updated_at), data, changedAt, formerAt };
      });
      // Set before the request, because the server may have the changes even if its answer is
      // lost. ISO times sort as text.
      memory.sentAt = [memory.sentAt, ...changes.map(({ updatedAt }) => updatedAt)].sort().at(-1) as string;
      const request: PushRequest = { changes, ownMark: memory.ownMark };
      const { ownMark } = await device.ask<PushAnswer>('POST', 'sync/push', request);
      // Two separate draws: the first has the request arrive once more later, the second loses the
      // answer. In that case the outbox stays and is sent again, though the server already has it.
      if (trouble()) this.onTheWay.push(request);
      if (trouble()) return;
      memory.ownMark = ownMark;
      // The steps of the test wait for each sync, so no row can have been changed again since it
      // was sent.
      for (const [id, unsent] of sent) {
        memory.outbox.delete(id);
        const before = this.acknowledged.get(id);
        this.acknowledged.set(id, { ...unsent, changedAt: { ...before?.changedAt, ...unsent.changedAt } });
      }
    }
    for (let hasMore = true; hasMore; ) {
      const query = `cursor=${memory.cursor}&limit=4&ownMark=${memory.ownMark ?? 0}`;
      const page = await device.ask<PullAnswer>('GET', `sync/pull?${query}`);
      // The cursor hasn't moved yet, so the next sync reads a lost page again.
      if (trouble()) return;
      for (const change of page.changes) this.apply(change);
      memory.cursor = page.nextCursor;
      hasMore = page.hasMore;
      // Taken from the last page only, once everything before it has been applied.
      if (!hasMore) memory.ownMark = page.ownMark;
    }
  }

  async deliverLate(): Promise<void> {
    for (const request of this.onTheWay.splice(0)) await this.device.ask('POST', 'sync/push', request);
  }

  private apply({ id, data }: PulledChange): void {
    const { rows, outbox } = this.memory;
    const unsent = outbox.get(id)?.changedAt ?? {};
    // A whole row that waits to be sent isn't touched by what comes in.
    if ('*' in unsent) return;
    // A deletion wins over single columns that wait to be sent, so these leave the outbox too.
    if (!data) {
      rows.delete(id);
      outbox.delete(id);
      return;
    }
    const local = rows.get(id);
    // Columns with unsent changes keep the phone's value, and the rest comes from the server. The
    // later updated_at stays, so that the next change here gets a time after both.
    const here = Object.fromEntries(Object.keys(unsent).map((column) => [column, local?.[column]]));
    const isLater = timeOf(local?.updated_at) > timeOf(data.updated_at);
    rows.set(id, { ...data, ...here, ...(isLater && unsent && { updated_at: local?.updated_at }) });
  }
}

/**
 * Missing or unreadable times count as 0, since a NaN would spoil Math.max.
 */
const timeOf = (text: unknown): number => Date.parse(String(text)) || 0;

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
    // Cloned when it is taken and again when it is put back, so the same backup can be restored
    // more than once.
    const backup = { of: phones[0] as Phone, memory: structuredClone((phones[0] as Phone).memory) };
    let time = Date.parse('2026-01-01');
    for (let step = 0; step < 80; step++) {
      time += random(120_000);
      vi.setSystemTime(time);
      // Joins halfway with its cursor at 0, so it has to build its rows from the log alone.
      if (step === 40) await join();
      const phone = phones[random(phones.length)] as Phone;
      const what = random(100);
      // Only six customers, so that phones often change the same one. A payment has the step in
      // its id and is written once, and only customers 0 is ever deleted.
      const id = `customers ${random(6)}`;
      if (what < 35) phone.write(id, ['name', 'phone'][random(2)] as string, step);
      else if (what < 45) phone.write(`payments ${step}`, 'note', step);
      else if (what < 50) phone.delete('customers 0');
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
    for (const { acknowledged } of phones) {
      for (const [id, { changedAt }] of acknowledged) {
        // It may have been deleted, and its acknowledged columns with it.
        if (id === 'customers 0') continue;
        // Nothing that the server has taken gives way but to what was changed later.
        for (const [column, at] of Object.entries(changedAt)) {
          // Each written value ends in its time, as in "12 at 2026-01-01T00:20:00.000Z", so its
          // last characters can be compared with the acknowledged time. For a whole row one value
          // that is late enough will do.
          const values = column === '*' ? Object.values(rows?.[id] ?? {}) : [rows?.[id]?.[column]];
          expect(values.some((value) => String(value).slice(-at.length) >= at)).toBe(true);
        }
      }
    }
  },
);
