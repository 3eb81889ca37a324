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
