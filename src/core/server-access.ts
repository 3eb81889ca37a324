import * as v from 'valibot';
import type { SendRequest } from '../platform/http.ts';
import type { AppDatabase } from './database/database.ts';
import { orNull } from './json.ts';
import { readSetting, writeSetting } from './settings.ts';
import { loadSyncSettings, syncEnabled } from './sync-settings.ts';

/** Kept apart from the settings that devices share: the token must never leave this one. */
export const accessRecordKey = 'server.access';

const recordShape = v.object({
  token: orNull(v.string()),
  /** The server's operator has let this device in for an owner, and nobody has signed in since. */
  mayRenewOwnerPin: v.fallback(v.boolean(), false),
});

/** Where the server is, and the token with which this device speaks to it. */
export class ServerAccess {
  /** The server's address; callers append a path that begins with "/". */
  readonly apiBaseUrl: string;

  /**
   * Gets a new token for one that has run out. The room that registers devices puts it here; several requests may call
   * it at once.
   */
  renewToken: (() => Promise<void>) | null = null;

  constructor(
    private readonly database: AppDatabase,
    serverAddress: string,
    readonly sendRequest: SendRequest,
  ) {
    this.apiBaseUrl = serverAddress.replace(/\/+$/, '');
  }

  /** Null while the device isn't connected to a server account. */
  apiToken(): string | null {
    return readSetting(this.database, accessRecordKey, recordShape).token;
  }

  mayRenewOwnerPin(): boolean {
    return readSetting(this.database, accessRecordKey, recordShape).mayRenewOwnerPin;
  }

  saveToken(token: string | null, mayRenewOwnerPin = false): void {
    writeSetting(this.database, accessRecordKey, { token, mayRenewOwnerPin });
  }

  /** Whether this device shares its data and photos with others. */
  cloudSyncActive(): boolean {
    return this.apiToken() !== null && syncEnabled(loadSyncSettings(this.database));
  }
}
