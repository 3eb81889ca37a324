/** POST /api/v1/sync/register. Refused with DEVICE_CODE_TAKEN. */
export interface RegisterRequest {
  deviceCode: string;
  deviceName: string;
  locationId: string | null;
  role: string;
  appVersion: string;
}

export interface RegisterAnswer {
  storeId: string;
  deviceId: string;
  deviceCode: string;
  /** Above 0 when other devices have sent data to this store. */
  tenantCursor: number;
  /** See `PushRequest`. */
  heardUpTo: number;
}

/**
 * POST /api/v1/sync/off: the device shares nothing any more, until it registers again. While no device of the store does,
 * customers can't answer estimates on its pages.
 */

/** GET /api/v1/sync/devices */
export interface DevicesAnswer {
  list: { deviceCode: string; deviceName: string; lastPullAt: string | null }[];
}

/**
 * POST /api/v1/sync/devices/remove: from now on the server doesn't know the device, and the store's join codes are worthless.
 * Refused with DEVICE_NOT_FOUND, also for the device that asks.
 */
export interface RemoveDeviceRequest {
  deviceCode: string;
}

export interface Change {
  table: string;
  id: string;
  op: 'UPSERT' | 'DELETE';
  updatedAt: string;
  /** The row; null when it was deleted. */
  data: Record<string, unknown> | null;
  /**
   * When the parts of the row were changed that the server hasn't heard of yet, under the name of each of their columns; "*"
   * stands for all others. Without it the whole row was changed at `updatedAt`.
   */
  changedAt?: Readonly<Record<string, string>>;
  /** The row's time before these changes. */
  formerAt?: string;
}

/**
 * POST /api/v1/sync/push: at most 5000 changes and 8 MB; 32 MB from a shop older than a month, whose phones may be as old.
 * Push and pull are refused with DEVICE_NOT_REGISTERED. With STORE_FULL or SERVER_FULL there is no room for what was sent: it
 * has to wait, and everything can still be read.
 */
export interface PushRequest {
  changes: Change[];
  ownMark?: number | null;
  /**
   * How far the log reached when the device last heard of it. A server that has never told it so much went back to a backup:
   * it refuses push and pull with DEVICE_NOT_REGISTERED, and its answer to the registration says what it still knows.
   */
  heardUpTo?: number | null;
}

export interface PushAnswer {
  ownMark: number | null;
  heardUpTo: number;
  /** STALE: the server has a newer version, which the next pull brings. INVALID: can't be stored, such as a row over 1 MB. */
  ignored: { table: string; reason: 'STALE' | 'INVALID' }[];
  /** The device may send its next pushes as `Content-Encoding: gzip`, with up to 8 MB in each. Until 0.3.6 servers can't say so. */
  unpacks: true;
}

/**
 * GET /api/v1/sync/pull?cursor=0&limit=500, with &ownMark= and &heardUpTo= when the device has them, and &tables=a,b for only
 * these.
 */
export interface PullAnswer {
  changes: PulledChange[];
  nextCursor: number;
  hasMore: boolean;
  /** These three on the last page, unless only some tables were asked for. */
  ownMark: number | null;
  heardUpTo: number | null;
  /** Whether the shop gets back to its store without this device: from another one, or by the code on paper. */
  hasWayBack: boolean | null;
}

/** Here `changedAt` has all parts. It is missing where the whole row was changed at `updatedAt`, or long ago. */
export interface PulledChange extends Omit<Change, 'formerAt'> {
  /** The device that has the row in exactly this version. */
  deviceId?: string;
}

/** POST /api/v1/sync/claims. The device that holds a claim may ask for it again, to hold it longer. */
export interface ClaimRequest {
  key: string;
  /** Without it the claim lasts until it is released. */
  ttlSeconds?: number;
  holderName?: string;
}

export type ClaimAnswer = { granted: true } | { granted: false; deviceCode: string | null; holderName: string | null };

/** POST /api/v1/sync/claims/release */
export interface ReleaseRequest {
  key: string;
}
