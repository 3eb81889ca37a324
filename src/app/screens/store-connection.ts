import * as Comlink from 'comlink';
import { useSyncExternalStore } from 'react';
import { incompleteApp } from '../../core/errors.ts';
import { resultOf, type StoreEvent, type StoreWorker } from '../../core/worker-protocol.ts';
import type { LastBackup } from '../../data_io/backup/rescue-store.ts';
import type { BackupSource } from '../../data_io/backup/restore-backup.ts';
import { connectStore, hearProgress } from '../../screen_pieces/call.ts';
import { readAgain } from '../../screen_pieces/use-read.ts';

type ConnectionState = { state: 'opening' | 'elsewhere' | 'open' } | { state: 'failed'; error: unknown };

/** What Chrome, Firefox and Safari say when a file doesn't come that a worker imports. Of its first one they say nothing. */
const missingModule = /dynamically imported module|importing a module script/i;

/** The way from the screens to the data worker, from the first moment on. */
export class StoreConnection {
  private current: ConnectionState = { state: 'opening' };
  private readonly watchers = new Set<() => void>();
  private readonly store: StoreWorker;

  constructor(worker: Worker) {
    const { port1, port2 } = new MessageChannel();
    worker.postMessage(null, [port2]);
    const store = Comlink.wrap<StoreWorker>(port1) as StoreWorker;
    this.store = store;
    connectStore(store);
    const listener = Comlink.proxy((event: StoreEvent) => {
      if (event.type === 'elsewhere') this.change({ state: 'elsewhere' });
      else if (event.type === 'startAgain') window.location.reload();
      else if (event.type === 'changed') void readAgain(event.tables);
      else hearProgress(event.work, event.progress);
    });
    document.addEventListener('visibilitychange', () => store.setInView(!document.hidden));
    worker.addEventListener('error', ({ error, message }) => {
      // Later on, one failed job must not take the screen away from a cashier.
      if (this.current.state === 'open') return;
      const isFileMissing = !message || missingModule.test(message);
      this.change({ state: 'failed', error: isFileMissing ? incompleteApp(message) : (error ?? message) });
    });
    store
      .open(listener)
      .then(resultOf)
      .then(
        () => this.change({ state: 'open' }),
        (error) => this.change({ state: 'failed', error }),
      );
  }

  watch = (watcher: () => void): (() => void) => {
    this.watchers.add(watcher);
    return () => this.watchers.delete(watcher);
  };

  state = (): ConnectionState => this.current;

  /** For a store that can't be opened: the newest backup that can take its place. */
  findLastBackup = async () => resultOf(await this.store.findLastBackup()) as LastBackup | null;

  /** Ends with a new start of the app. */
  rescue = async (backup: BackupSource): Promise<void> => {
    resultOf(await this.store.rescue(backup));
  };

  /** Ends with a new start of the app, too: as on a device that never had a store. */
  giveUpStore = async (): Promise<void> => {
    resultOf(await this.store.giveUpStore());
  };

  private change(next: ConnectionState): void {
    this.current = next;
    for (const watcher of this.watchers) watcher();
  }
}

export const useStoreConnection = (connection: StoreConnection): ConnectionState =>
  useSyncExternalStore(connection.watch, connection.state);
