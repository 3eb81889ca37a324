import * as v from 'valibot';
import type { Shape } from '../src/core/json.ts';
import type { JoinCodeRequest, JoinRequest } from '../src/core/server-api/access.ts';
import type { OffMapRequest, PublicProfileRequest } from '../src/core/server-api/directory.ts';
import type { MailRequest, SendMessagesRequest, WhatsAppRequest } from '../src/core/server-api/messages.ts';
import type { MissingPhotosRequest } from '../src/core/server-api/photos.ts';
import type { PushTokenRequest } from '../src/core/server-api/push-messages.ts';
import type { Contact, DeviceReport, ReplyRequest, TicketRequest } from '../src/core/server-api/support.ts';
import type {
  ClaimRequest,
  RegisterRequest,
  ReleaseRequest,
  RemoveDeviceRequest,
} from '../src/core/server-api/sync.ts';
import { diagnosticsShape } from '../src/support/diagnostics-shape.ts';
import { readSubscription } from './push-messages/subscription.ts';
import type { PullRequest } from './sync/pull.ts';

/** What each call takes. The limits are far above what the app sends: they stop who means harm, never a shop. */

/** Postgres can't store the character 0, nor index a text of any length. */
const text = (longest: number) =>
  v.pipe(
    v.string(),
    v.maxLength(longest),
    v.check((value) => !value.includes('\0')),
  );

export const nothing = v.object({});

export const storeId = v.pipe(v.string(), v.uuid());

export const join: Shape<JoinRequest> = v.object({ code: text(50), businessId: v.nullish(text(100)) });

export const joinCode: Shape<JoinCodeRequest> = v.object({ lasting: v.boolean() });

export const register: Shape<RegisterRequest> = v.object({
  deviceCode: v.pipe(v.string(), v.regex(/^[A-Z0-9]{2,4}$/)),
  deviceName: text(200),
  locationId: v.nullable(text(100)),
  role: text(50),
  appVersion: text(50),
});

/** Each change is looked at by itself: one that can't be stored must not hold back the others. */
export const push = v.object({
  changes: v.pipe(v.array(v.unknown()), v.maxLength(5000)),
  ownMark: v.nullish(v.number(), null),
  heardUpTo: v.nullish(v.number(), 0),
});

export const storableChange = v.object({
  table: text(100),
  id: text(500),
  op: v.picklist(['UPSERT', 'DELETE']),
  updatedAt: text(100),
  data: v.nullable(
    v.pipe(
      // By these the server finds orders and what belongs to them.
      v.looseObject({ track_code: v.nullish(text(500)), order_id: v.nullish(text(500)) }),
      v.check((data) => !Array.isArray(data)),
    ),
  ),
  changedAt: v.optional(v.record(text(200), text(100))),
  formerAt: v.optional(text(100)),
});

export const missingPhotos: Shape<MissingPhotosRequest> = v.object({
  ids: v.pipe(v.array(text(100)), v.maxLength(1000)),
});

const position = v.pipe(v.string(), v.transform(Number), v.safeInteger(), v.minValue(0));

export const pull: Shape<PullRequest> = v.object({
  cursor: position,
  limit: v.pipe(position, v.minValue(1), v.maxValue(500)),
  ownMark: v.optional(position, '0'),
  heardUpTo: v.optional(position, '0'),
  tables: v.optional(
    v.pipe(
      text(10_000),
      v.transform((names) => names.split(',')),
    ),
  ),
});

export const claim: Shape<ClaimRequest> = v.object({
  key: text(200),
  ttlSeconds: v.optional(v.pipe(v.number(), v.minValue(1), v.maxValue(3600))),
  holderName: v.optional(text(200)),
});

export const removeDevice: Shape<RemoveDeviceRequest> = v.object({ deviceCode: text(20) });

export const release: Shape<ReleaseRequest> = v.object({ key: text(200) });

export const pushToken: Shape<PushTokenRequest> = v.object({
  token: v.pipe(
    text(4096),
    v.check((token) => token === '' || readSubscription(token) !== null),
  ),
  cashier: v.optional(v.boolean()),
});

export const whatsApp: Shape<WhatsAppRequest> = v.object({
  enabled: v.boolean(),
  mode: v.picklist(['text', 'template']),
  phoneNumberId: v.pipe(v.string(), v.regex(/^\d{0,30}$/)),
  accessToken: v.nullable(text(1000)),
  templateName: text(512),
  templateLang: text(20),
});

export const sendMessages: Shape<SendMessagesRequest> = v.object({
  messages: v.pipe(v.array(v.object({ id: text(100), to: text(30), body: text(100_000) })), v.maxLength(20)),
});

const publicTexts = v.objectWithRest(
  Object.fromEntries(
    [
      'public_listed',
      'public_hide_exact',
      'service_radius_m',
      'location_accuracy_m',
      'latitude_e6',
      'longitude_e6',
      'public_consent_version',
    ].map((column) => [column, v.nullable(v.number())]),
  ),
  v.nullable(text(10_000)),
);

const outlet = { locationId: text(100), updatedAt: text(100) };
const rupiah = v.pipe(v.number(), v.safeInteger());

export const publicProfile: Shape<PublicProfileRequest> = v.object({
  app: text(50),
  appVersion: text(50),
  business: v.object({
    name: v.nullable(text(1000)),
    businessType: v.optional(text(50)),
    timezone: v.optional(text(100)),
    openingHours: v.optional(v.unknown()),
    paymentMethods: v.array(text(50)),
    severalOutlets: v.optional(v.boolean()),
  }),
  outlets: v.pipe(
    v.array(
      v.variant('listed', [
        v.object({ ...outlet, listed: v.literal(false) }),
        v.object({
          ...outlet,
          listed: v.literal(true),
          profile: publicTexts,
          prices: v.pipe(
            v.array(
              v.object({
                itemId: text(100),
                name: text(1000),
                unit: v.nullable(text(100)),
                price: rupiah,
                variants: v.pipe(v.array(v.object({ name: text(1000), price: rupiah })), v.maxLength(1000)),
              }),
            ),
            v.maxLength(20),
          ),
        }),
      ]),
    ),
    v.maxLength(1000),
  ),
});

export const offMap: Shape<OffMapRequest> = v.object({
  locationIds: v.pipe(v.array(text(100)), v.maxLength(1000)),
});

export const mail: Shape<Omit<MailRequest, 'replyTo'>> = v.object({
  to: v.pipe(text(254), v.email()),
  subject: text(500),
  message: text(100_000),
  fromName: text(200),
  day: v.optional(text(20)),
});

const whole = v.pipe(v.number(), v.safeInteger(), v.minValue(0));

export const deviceReport: Shape<DeviceReport> = v.object({
  appVersion: text(50),
  platform: text(50),
  arch: v.nullable(text(100)),
  osRelease: v.nullable(text(200)),
  app: text(200),
  model: v.nullable(text(200)),
  health: v.object({
    deviceCode: v.nullable(text(20)),
    syncEnabled: v.boolean(),
    lastSyncAt: v.nullable(text(50)),
    lastSyncError: v.nullable(text(1000)),
    outboxCount: whole,
    dbSizeBytes: whole,
    lastBackupAt: v.nullable(text(50)),
    uptimeSec: whole,
  }),
  errors: v.pipe(
    v.array(
      v.object({
        hash: text(64),
        at: text(50),
        level: v.literal('ERROR'),
        source: text(50),
        message: text(1000),
        stack: v.nullable(text(8000)),
        count: whole,
      }),
    ),
    v.maxLength(50),
  ),
});

export const ticket: Shape<TicketRequest> = v.object({
  clientId: text(100),
  category: text(50),
  text: text(5000),
  diag: v.nullable(diagnosticsShape),
  reporterUserId: v.nullable(text(100)),
  reporterName: v.nullable(text(200)),
  whatsapp: v.nullable(text(50)),
  attachmentIds: v.pipe(v.array(text(100)), v.maxLength(3)),
});

export const reply: Shape<ReplyRequest> = v.object({ clientId: text(100), text: text(5000) });

export const ticketList = v.object({ since: v.optional(text(50), '') });

export const teamReply = v.object({
  text: text(5000),
  status: v.picklist(['RECEIVED', 'IN_PROGRESS', 'NEED_INFO', 'DONE']),
});

/** Each contact is looked at by itself: the refusal names the one that can't be kept. */
export const contacts = v.object({ contacts: v.pipe(v.array(v.unknown()), v.maxLength(200)) });

const person = {
  localId: text(64),
  name: v.nullable(text(500)),
  phone: v.nullable(text(100)),
  mergedInto: v.nullable(text(64)),
  deleted: v.boolean(),
  updatedAt: text(40),
};

export const contact: Shape<Contact> = v.variant('kind', [
  v.object({
    ...person,
    kind: v.literal('STAFF'),
    role: text(50),
    locationRoles: v.nullable(v.record(text(64), text(50))),
    locationIds: v.nullable(v.array(text(64))),
    active: v.boolean(),
  }),
  v.object({ ...person, kind: v.literal('CUSTOMER'), email: v.nullable(text(500)), memberNo: v.nullable(text(100)) }),
]);
