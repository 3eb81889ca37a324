import { vi } from 'vitest';
import { startServer, TestDevice } from '../../server/testing/test-server.ts';
import { explainStorageError } from '../core/database/storage-errors.ts';
import { AppError } from '../core/errors.ts';
import { lastId } from '../core/ids.ts';
import { loadUserSession } from '../core/session.ts';
import { loadSyncSettings, wasShared } from '../core/sync-settings.ts';
import type { SendRequest } from '../platform/http.ts';
import type { SyncStatus } from '../sync/sync-run.ts';
import { copyDevice, openFreshDevice, openWorkshop, type TestStore } from './test-store.ts';

export interface Device {
  name: string;
  store: TestStore;
  lastId: typeof lastId;
  /** How far its clock is ahead of the true time. */
  aheadMs: number;
  isOnline: boolean;
}

const noId = { millisecond: -1n, counter: 0n };

/** Several phones that share a workshop through the real server, each with a clock of its own; the server's is right. */
export class SyncedDevices {
  readonly all: Device[] = [];
  /** Makes trouble on the line: what it throws is lost, and what it calls "twice" arrives twice. */
  disturb: (device: Device) => unknown = () => undefined;
  /** How many rows come at once, where a line is so weak that a few are all it carries. */
  mostRows = 500;
  private readonly server = startServer();
  /** The server hears one request at a time, or it would work by the clock of a phone. */
  private answered: Promise<unknown> = Promise.resolve();

  constructor(public time = Date.parse('2026-03-02T01:00:00Z')) {
    Object.assign(lastId, noId);
  }

  /** The first phone, on which the workshop was set up. */
  async begin(open = openWorkshop): Promise<Device> {
    vi.setSystemTime(this.time);
    const device = this.add(open(), 0);
    const { database, call } = device.store;
    // Of a store that was kept in a file this server knows nothing.
    if (wasShared(loadSyncSettings(database))) await call.sync.reopenStore(true);
    await call.sync.enableSync(device.name);
    await this.sync(device);
    return device;
  }

  /** A new phone that the store has let in, and that knows nothing yet. */
  async letIn(aheadMs = 0): Promise<Device> {
    const [first] = this.all as [Device];
    vi.setSystemTime(this.time);
    const device = this.add(openFreshDevice(), aheadMs);
    const guest = await new TestDevice(this.server, first.store.services.serverAccess.apiToken() ?? '').invite();
    device.store.services.serverAccess.saveToken(guest.token);
    return device;
  }

  /** A further phone, which has all that it knows from the server; its owner is signed in. */
  async join(aheadMs = 0): Promise<Device> {
    const device = await this.letIn(aheadMs);
    const { services, database, call } = device.store;
    await call.store.joinStore(device.name);
    const owner = database.selectOne("SELECT id FROM users WHERE username = 'ani'") as { id: string };
    services.session = loadUserSession(database, owner.id);
    return device;
  }

  private add(store: TestStore, aheadMs: number): Device {
    const device: Device = { name: `H${this.all.length + 1}`, store, aheadMs, isOnline: true, lastId: { ...noId } };
    this.connect(device);
    this.all.push(device);
    return device;
  }

  private connect(device: Device): void {
    const ask = (...[url, request]: Parameters<SendRequest>) => {
      const answer = this.answered.then(async () => {
        vi.setSystemTime(this.time);
        const response = await this.server(url.replace('limit=500', `limit=${this.mostRows}`), request);
        vi.setSystemTime(this.time + device.aheadMs);
        return response;
      });
      this.answered = answer.catch(() => undefined);
      return answer;
    };
    device.store.server.answer = async (...request) => {
      if (!device.isOnline) throw new Error('no connection');
      if ((await this.disturb(device)) === 'twice') await ask(...request);
      const answer = await ask(...request);
      await this.disturb(device);
      return answer;
    };
  }

  /** Does something on a phone, a minute later than what was done before. Gives null when it was refused. */
  async on<Result>(device: Device, work: (store: TestStore) => Result): Promise<Awaited<Result> | null> {
    const { store, aheadMs } = device;
    this.time += 60_000;
    vi.setSystemTime(this.time + aheadMs);
    Object.assign(lastId, device.lastId);
    const isSyncing = async () => (await store.call.sync.loadSyncStatus()).isRunning;
    const wasSyncing = await isSyncing();
    try {
      const result = await work(store);
      // Some work goes on to tell the others in the background.
      if (!wasSyncing && (await isSyncing())) await store.call.sync.syncNow();
      return result;
    } catch (error) {
      if (explainStorageError(error) instanceof AppError) return null;
      throw error;
    } finally {
      Object.assign(device.lastId, lastId);
    }
  }

  sync = (device: Device): Promise<SyncStatus | null> => this.on(device, ({ call }) => call.sync.syncNow());

  /** Everybody is in reach, until all have heard everything. */
  async meet(): Promise<void> {
    this.disturb = () => undefined;
    for (const device of this.all) device.isOnline = true;
    for (let round = 0; round < 4; round++) {
      for (const device of this.all) {
        const status = await this.sync(device);
        if (status?.lastError) throw new AppError(status.lastError.code, status.lastError.message);
      }
    }
  }

  /** The phone as it is now; what is given later takes it back to that. */
  backUp(device: Device): () => void {
    const backup = copyDevice(device.store);
    return () => this.goOnWith(device, backup);
  }

  /** The phone has another store from now on, in the same hands. */
  goOnWith(device: Device, store: TestStore): void {
    store.services.session = device.store.services.session;
    device.store = store;
    this.connect(device);
  }
}
