import type { Database } from './database/database.ts';
import type { ServerSettings } from './settings.ts';

export interface ServerContext {
  database: Database;
  settings: ServerSettings;
}

/** The device that asks, known by its token. Nothing else says which store a request is about. */
export interface Device {
  storeId: string;
  id: string;
  /** Null until it has registered. */
  code: string | null;
}

export interface DeviceContext extends ServerContext {
  device: Device;
}
