import type { StatsFs } from 'node:fs';
import type { Database } from './database/database.ts';
import type { ServerSettings } from './settings.ts';

export interface ServerContext {
  database: Database;
  settings: ServerSettings;
  /** How full the disk is with the data; missing where nobody has to care. */
  disk?: () => Promise<Pick<StatsFs, 'bavail' | 'blocks' | 'bsize'>>;
}

/** The device that asks, known by its token. Nothing else says which store a request is about. */
export interface Device {
  storeId: string;
  id: string;
  /** Null until it has registered. */
  code: string | null;
  /** When its store came to this server. */
  storeSince: string;
}

export interface DeviceContext extends ServerContext {
  device: Device;
}
