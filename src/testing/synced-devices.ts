import { vi } from 'vitest';
import { startServer, TestDevice } from '../../server/testing/test-server.ts';
import { explainStorageError } from '../core/database/storage-errors.ts';
import { AppError } from '../core/errors.ts';
import { loadUserSession } from '../core/session.ts';
import { loadSyncSettings, wasShared } from '../core/sync-settings.ts';
import type { SendRequest } from '../platform/http.ts';
import type { SyncStatus } from '../sync/sync-run.ts';
import { copyDevice, openFreshDevice, openWorkshop, type TestStore } from './test-store.ts';

export interface Device {
  store: TestStore;
  /** How far its clock is ahead of the true time. */
  aheadMs: number;
  isOnline: boolean;
}

/** Several phones that share a workshop through the real server, each with a clock of its own; the server's is right. */
export class SyncedDevices {
  readonly all: Device[] = [];
  /** Makes trouble on the line: what it throws is lost, and what it calls "twice" arrives twice. */
  disturb: (device: Device) => unknown = () => undefined;
  private readonly server = startServer();

  constructor(public time = Date.parse('2026-03-02T01:00:00Z')) {}

  /** The first phone, on which the workshop was set up. */
  async begin(open = openWorkshop): Promise<Device> {
    vi.setSystemTime(this.time);
    const device = this.add(open(), 0);
    const { database, call } = device.store;
    // Of a store that was kept in a file this server knows nothing.
    if (wasShared(loadSyncSettings(database))) await call.sync.reopenStore(true);
    await call.sync.enableSync('H1');
    await this.sync(device);
    return device;
  }

  /** A new phone that the store has let in, and that knows nothing yet. */
  async letIn(aheadMs = 0): Promise<Device> {
    const [first] = this.all as [Device];
    const device = this.add(openFreshDevice(), aheadMs);
    const guest = await new TestDevice(this.server, first.store.services.serverAccess.apiToken() ?? '').invite();
    device.store.services.serverAccess.saveToken(guest.token);
    return device;
  }

  /** A further phone, which has all that it knows from the server; its owner is signed in. */
  async join(aheadMs = 0): Promise<Device> {
    const device = await this.letIn(aheadMs);
    const { services, database, call } = device.store;
    await call.store.joinStore(`H${this.all.length}`);
    const owner = database.selectOne("SELECT id FROM users WHERE username = 'ani'") as { id: string };
    services.session = loadUserSession(database, owner.id);
    return device;
  }

  private add(store: TestStore, aheadMs: number): Device {
    const device: Device = { store, aheadMs, isOnline: true };
    this.connect(device);
    this.all.push(device);
    return device;
  }

  private connect(device: Device): void {
    device.store.server.answer = async (...request: Parameters<SendRequest>) => {
      if (!device.isOnline) throw new Error('no connection');
      const isTwice = (await this.disturb(device)) === 'twice';
      vi.setSystemTime(this.time);
      if (isTwice) await this.server(...request);
      const answer = await this.server(...request);
      vi.setSystemTime(this.time + device.aheadMs);
      await this.disturb(device);
      return answer;
    };
  }

  /** Does something on a phone, a minute later than what was done before. Gives null when it was refused. */
  async on<Result>({ store, aheadMs }: Device, work: (store: TestStore) => Result): Promise<Awaited<Result> | null> {
    this.time += 60_000;
    vi.setSystemTime(this.time + aheadMs);
    try {
      return await work(store);
    } catch (error) {
      if (explainStorageError(error) instanceof AppError) return null;
      throw error;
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
