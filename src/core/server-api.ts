/**
 * What devices and the store's server say to each other, as types that both sides build on.
 *
 * A device says who it is with its token ("authorization: Bearer …"), and the token says which store it belongs to. A
 * refusal is `{ code, message }`, its message written for the user. With TOKEN_EXPIRED the token has run out: ask for a
 * new one. With UNAUTHENTICATED the server doesn't know the device any more: a code from another one lets it in again.
 */

/**
 * POST /api/v1/access/store, without a token: opens a store on the server for the device whose owner turns sync on.
 * POST /api/v1/access/token, with a token that has run out: gives the device its next one. One that is still good comes
 * back as it is. The old one can be renewed until the new one is used: a lost answer does no harm, but keep the new
 * one before using it. After three months without a word the server doesn't know the device any more.
 */
export interface TokenAnswer {
  token: string;
}

/**
 * GET /api/v1/access/store/:id, without a token: whether the server still has a store that it once opened.
 * POST /api/v1/access/store/:id, without a token: opens one anew that it has lost, and answers the device's token. Refused
 * with STORE_EXISTS, so that a second device of the same shop comes to the store of the first.
 */
export interface KnownStoreAnswer {
  isKnown: boolean;
}

/**
 * POST /api/v1/access/join, without a token: lets a further device in, and answers its token. Refused with JOIN_CODE_WRONG,
 * or with OTHER_BUSINESS: then the code is still good.
 */
export interface JoinRequest {
  /** As the user typed or scanned it; small letters, blanks and dashes don't matter. */
  code: string;
  /** Whose data the device brings along. It may only get into a store of the same business. */
  businessId?: string | null;
}

/** POST /api/v1/sync/join-codes: a code with which a further device can join this one's store. */
export interface JoinCodeRequest {
  /**
   * False: good for one device and ten minutes. True: for the day on which no device is left that could show a code. It
   * is kept on paper and stays good until the store asks for another such code.
   */
  lasting: boolean;
}

export interface JoinCodeAnswer {
  /** Groups of four, as a person reads them: "K7QM-4XPD". The QR code holds the same text. */
  code: string;
  /** Null for a lasting one. */
  goodUntil: string | null;
}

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
   * When the parts of the row were changed that the server hasn't heard of yet; "*" stands for all others. Without it the
   * whole row was changed at `updatedAt`.
   */
  changedAt?: Readonly<Record<string, string>>;
  /** The row's time before these changes. */
  formerAt?: string;
}

/**
 * POST /api/v1/sync/push: at most 5000 changes and 32 MB. Push and pull are refused with DEVICE_NOT_REGISTERED. With
 * STORE_FULL or SERVER_FULL there is no room for what was sent: it has to wait, and everything can still be read.
 */
export interface PushRequest {
  changes: Change[];
  ownMark?: number | null;
}

export interface PushAnswer {
  ownMark: number | null;
  /** STALE: the server has a newer version, which the next pull brings. INVALID: can't be stored, such as a row over 1 MB. */
  ignored: { table: string; reason: 'STALE' | 'INVALID' }[];
}

/** GET /api/v1/sync/pull?cursor=0&limit=500, with &ownMark= when the device has one, and &tables=a,b for only these. */
export interface PullAnswer {
  changes: PulledChange[];
  nextCursor: number;
  hasMore: boolean;
  /** On the last page, unless only some tables were asked for. */
  ownMark: number | null;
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

/** GET /api/v1/sync/push-key */
export interface PushKeyAnswer {
  /** By this a browser knows the messages of this server, in base64url; null when it can't send any. */
  key: string | null;
}

/** POST /api/v1/sync/push-token; an empty one withdraws it. */
export interface PushTokenRequest {
  /** What a browser has subscribed to, as JSON: where it gets its messages, and how they are encrypted for it. */
  token: string;
  /** Whether the signed-in user takes payments. */
  cashier?: boolean;
}

/** What comes to the device as a push message. Its notice can be read on a locked phone: it never says about whom. */
export interface PushedNews {
  title: string;
  text: string;
  /** What the app opens. */
  data: { type: 'workshop_approval'; order_id: string } | { type: 'support_reply'; number: string };
}

/**
 * PUT, GET and DELETE /api/v1/workshop/photos/<id>, /api/v1/photos/laundry/<id>, /api/v1/photos/payment/<id> and, for the
 * receipts of expenses, /api/v1/storefront/assets/<id>: a JPEG or PNG of at most 8 MB. Refused with PHOTO_NOT_FOUND,
 * PHOTO_QUOTA_FULL, PHOTO_ID_INVALID, FILE_REQUIRED, FILE_TOO_LARGE and FILE_TYPE_INVALID.
 */
export interface PhotoAnswer {
  uploadedAt: string;
}

/** GET /api/v1/workshop/photos/usage: the room that all photos of the store take. */
export interface PhotoUsageAnswer {
  photos: number;
  usedBytes: number;
  quotaBytes: number;
  /** Little room is left. */
  warn: boolean;
}

/** GET /api/v1/devices/whatsapp, and the answer to a change of these settings. */
export interface WhatsAppAnswer {
  /** False when this server can't send for anybody. */
  serverReady: boolean;
  enabled: boolean;
  /** Whether all is there that sending needs. */
  available: boolean;
  mode: 'text' | 'template';
  phoneNumberId: string;
  templateName: string;
  templateLang: string;
  tokenSet: boolean;
  tokenHint: string;
  tokenUnreadable: boolean;
}

/** POST /api/v1/devices/whatsapp */
export interface WhatsAppRequest {
  enabled: boolean;
  mode: 'text' | 'template';
  phoneNumberId: string;
  /** Null keeps the stored one. */
  accessToken: string | null;
  templateName: string;
  templateLang: string;
}

/** POST /api/v1/devices/whatsapp/send: at most 20. Refused with WHATSAPP_DISABLED. */
export interface SendMessagesRequest {
  messages: { id: string; to: string; body: string }[];
}

export interface SendMessagesAnswer {
  results: { id: string; status: 'SENT' | 'RETRY' | 'FAILED'; error?: string }[];
}

/** GET /api/v1/devices/email: whether mails of this store can go out. */
export interface MailStatusAnswer {
  enabled: boolean;
  /** What keeps them from it, for the owner. */
  missing: string | null;
}

/**
 * POST /api/v1/devices/email. Refused with EMAIL_DISABLED and EMAIL_FAILED, and with EMAIL_TOO_EARLY until the store's data
 * have been on the server for a day.
 */
export interface MailRequest {
  to: string;
  subject: string;
  message: string;
  /** Nobody answers a report: the server passes it over. */
  replyTo: string | null;
  fromName: string;
}

/** POST /api/v1/devices/report: how the device is, without anything that names a person or opens a door. */
export interface DeviceReport {
  appVersion: string;
  platform: string;
  arch: string | null;
  osRelease: string | null;
  app: string;
  model: string | null;
  health: {
    deviceCode: string | null;
    syncEnabled: boolean;
    lastSyncAt: string | null;
    lastSyncError: string | null;
    outboxCount: number;
    dbSizeBytes: number;
    lastBackupAt: string | null;
    uptimeSec: number;
  };
  /** At most 50. */
  errors: ReportedError[];
}

export interface ReportedError {
  /** The same for each time that this error happens. */
  hash: string;
  /** The last time. */
  at: string;
  level: 'ERROR';
  source: string;
  message: string;
  stack: string | null;
  /** How often since the last report. */
  count: number;
}

/**
 * POST /api/v1/devices/contacts: at most 200 of the people of a store. Refused with VALIDATION_ERROR, whose message names
 * the one that can't be kept: "contacts[3]".
 */
export interface ContactsRequest {
  contacts: Contact[];
}

interface Person {
  localId: string;
  name: string | null;
  phone: string | null;
  /** Into whom they were merged. */
  mergedInto: string | null;
  deleted: boolean;
  updatedAt: string;
}

export interface StaffContact extends Person {
  kind: 'STAFF';
  /** The code of the most senior position that they hold anywhere. */
  role: string;
  /** Their position in each outlet where it is another one. */
  locationRoles: Record<string, string> | null;
  locationIds: string[] | null;
  active: boolean;
}

export interface CustomerContact extends Person {
  kind: 'CUSTOMER';
  email: string | null;
  memberNo: string | null;
}

export type Contact = StaffContact | CustomerContact;

/**
 * The calls under /api/v1/support/tickets need no token, only the header "x-kovani-install": 32 to 128 letters and digits
 * that this installation has made up. Its tickets are known by it alone. A token also tells which shop it is.
 *
 * POST /api/v1/support/tickets answers the ticket, as do all calls that change one: /<number>/messages,
 * /<number>/attachments/<id> (PUT, a photo), /<number>/close and /<number>/reopen. What arrives twice is there once.
 * Refused with TOO_MANY_TICKETS, TICKET_NOT_FOUND and TICKET_CLOSED.
 */
export interface TicketRequest {
  clientId: string;
  category: string;
  text: string;
  diag: object | null;
  reporterUserId: string | null;
  reporterName: string | null;
  whatsapp: string | null;
  /** The photos that follow, at most 3. */
  attachmentIds: string[];
}

export interface ReplyRequest {
  clientId: string;
  text: string;
}

export interface TicketAnswer {
  number: string;
  clientId: string;
  status: 'RECEIVED' | 'IN_PROGRESS' | 'NEED_INFO' | 'DONE';
  category: string;
  reporterUserId: string | null;
  reporterName: string | null;
  createdAt: string;
  updatedAt: string;
  lastReplyAt: string | null;
  closedAt: string | null;
  canReopen: boolean;
  messages: {
    id: string;
    from: 'TEAM' | 'REPORTER';
    text: string;
    at: string;
    /** Photos don't stay for ever: one that the server has deleted is `removed`. */
    attachments: { id: string; uploaded: boolean; removed: boolean }[];
  }[];
}

/** GET /api/v1/support/tickets, with ?since= for those that have changed at that time or later. */
export interface TicketsAnswer {
  tickets: TicketAnswer[];
}

/**
 * POST /api/v1/devices/public-profile: the whole store as the public sees it, from a device that doesn't sync. What was
 * said before counts no more. Refused with USE_SYNC while other devices of the store do.
 *
 * The page of a store that says nothing for four weeks is hidden until it does.
 */
export interface PublicProfileRequest {
  app: string;
  appVersion: string;
  business: {
    name: string | null;
    businessType?: string;
    timezone?: string;
    openingHours?: unknown;
    paymentMethods: string[];
    /** Its outlets have to be told apart, also where only one is listed. Older apps don't say so. */
    severalOutlets?: boolean;
  };
  outlets: PublicOutlet[];
}

export type PublicOutlet = { locationId: string; updatedAt: string } & (
  | { listed: false }
  /** The profile under the names of its columns, lists as the JSON that is stored. */
  | { listed: true; profile: Record<string, string | number | null>; prices: PublicPrice[] }
);

export interface PublicPrice {
  itemId: string;
  name: string;
  unit: string | null;
  /** The lowest of its variants, in whole rupiah. */
  price: number;
  /** Empty when there is only one. */
  variants: { name: string; price: number }[];
}

/** POST /api/v1/devices/public-profile/synced publishes the store by the rows that its devices share; same answer. */
export interface PublicProfileAnswer {
  results: PublishedOutlet[];
}

/** LISTED: customers find it at /toko/<citySlug>/<slug>. HIDDEN: what it says of itself can't be shown. */
export type PublishedOutlet = { locationId: string; warnings: string[] } & (
  | { state: 'LISTED'; citySlug: string; slug: string }
  | { state: 'HIDDEN'; stateReason: string }
);

/** GET /api/geo/v1/areas/<id or code>/subareas and /api/geo/v1/countries, without a token. */
export interface RegionsAnswer {
  items: KnownRegion[];
}

/** Indonesia's places and all countries have codes; cities and regions abroad only have ids. */
export interface KnownRegion {
  id: string | null;
  code: string;
  name: string;
}

/** GET /api/geo/v1/search?q=<beginning of a name>&country=<code>, without a token: places outside Indonesia. */
export interface FoundRegionsAnswer {
  items: (KnownRegion & {
    level: 'REGION' | 'CITY';
    label: string;
    timezone: string | null;
    /** The one around a city. */
    region: KnownRegion | null;
  })[];
}

/** GET /api/store/track/v1/config, without a token. */
export interface TrackingConfigAnswer {
  /** Where customers follow their orders; null when this server has no public address. */
  publicBaseUrl: string | null;
}
