import { type Context, Hono, type MiddlewareHandler, type Next } from 'hono';
import { bodyLimit } from 'hono/body-limit';
import { compress } from 'hono/compress';
import { etag } from 'hono/etag';
import type { Shape } from '../src/core/json.ts';
import type { TrackingConfigAnswer } from '../src/core/server-api/public.ts';
import { joinStore, makeJoinCode } from './access/join-codes.ts';
import { findDeviceId, isStoreKnown, openStore, renewToken, requireDevice } from './access/tokens.ts';
import type { DeviceContext, ServerContext } from './context.ts';
import { publishUnsynced } from './directory/public-outlets.ts';
import { publishSyncedOutlets, takeOffMap } from './directory/synced-outlets.ts';
import { FairShares } from './fair-shares.ts';
import { answerError, bearerToken, callerNetwork, read, readBody, readQuery, requireLength } from './http.ts';
import { mailStatus, sendMail } from './mail.ts';
import { deletePhoto, listMissingPhotos, photoName, photoPaths, photoUsage, readPhoto, storePhoto } from './photos.ts';
import { readPushKey } from './push-messages/tell-devices.ts';
import { RateLimit } from './rate-limit.ts';
import { Refusal } from './refusal.ts';
import { listCountries, searchAbroad } from './regions/places-abroad.ts';
import { listVillages } from './regions/villages.ts';
import * as requests from './requests.ts';
import { isProven, withRoom } from './room.ts';
import { keepContacts } from './support/contacts.ts';
import { keepDeviceReport } from './support/device-reports.ts';
import {
  closeTicket,
  keepTicketPhoto,
  listTickets,
  openTicket,
  reopenTicket,
  replyToTicket,
  requireInstall,
  type SupportContext,
} from './support/tickets.ts';
import { claimRecord, releaseClaim } from './sync/claims.ts';
import { listDevices, noteSyncOff, registerDevice, removeDevice, savePushToken } from './sync/devices.ts';
import { pull } from './sync/pull.ts';
import { push } from './sync/push.ts';
import { sendMessages } from './whatsapp/send.ts';
import { readWhatsAppSettings, saveWhatsAppSettings } from './whatsapp/settings.ts';

type ApiEnvironment = { Variables: { device: DeviceContext; support: SupportContext } };

type Api = Hono<ApiEnvironment>;

/** All that devices can ask, in the words of `src/core/server-api`. */
export function createApi(server: ServerContext, shares = new FairShares()): Api {
  const api: Api = new Hono<ApiEnvironment>().basePath('/api');
  api.onError(answerError);
  api.use(requireLength);
  api.use(compress({ contentTypeFilter: /^application\/json/ }), async (context, next) => {
    await next();
    context.header('Cache-Control', 'no-store');
    context.header('X-Content-Type-Options', 'nosniff');
  });

  api.get('/health', async (context) => {
    await server.database.query('SELECT 1');
    return context.json({});
  });

  api.get('/store/track/v1/config', (context) =>
    context.json<TrackingConfigAnswer>({ publicBaseUrl: server.settings.publicUrl }),
  );

  // Nobody types so fast.
  const seekers = new RateLimit(100, 60);
  api.use('/geo/*', async (context, next) => {
    seekers.count(callerNetwork(context));
    await shares.take(context, null, next);
  });
  api.get('/geo/v1/areas/:id/subareas', async (context) => context.json(await listVillages(context.req.param('id'))));
  api.get('/geo/v1/countries', async (context) => context.json(await listCountries()));
  api.get('/geo/v1/search', async (context) => {
    const { country = '', q = '' } = context.req.query();
    return context.json(await searchAbroad(country, q));
  });

  letDevicesIn(api, server);
  answerReporters(api, server, shares);
  answerDevices(api, server, shares);
  return api;
}

/** For who has no token yet, or one that has run out. If somebody guesses join codes, then here. */
function letDevicesIn(api: Api, { database }: ServerContext): void {
  const strangers = new RateLimit(30, 600);
  // So many guesses find nothing, and nobody types them: neighbours behind one address can still join.
  const guesses = new RateLimit(300, 600);
  api.use('/v1/access/*', limitBody(0.01));
  api.post('/v1/access/token', async (context) => {
    const token = bearerToken(context);
    // Who guesses codes may have the address of a whole mobile network. A phone is known by its token.
    strangers.count((await findDeviceId(database, token)) ?? callerNetwork(context));
    return context.json(await renewToken(database, token));
  });
  api.post('/v1/access/join', async (context) => {
    guesses.count(callerNetwork(context));
    return context.json(await joinStore(database, await readBody(context, requests.join), bearerToken(context)));
  });
  api.use('/v1/access/*', async (context, next) => {
    strangers.count(callerNetwork(context));
    await next();
  });
  api.post('/v1/access/store', async (context) => context.json(await openStore(database, callerNetwork(context))));
  const storeId = (context: Context) => read(context.req.param('id'), requests.storeId);
  api.get('/v1/access/store/:id', async (context) => context.json(await isStoreKnown(database, storeId(context))));
  api.post('/v1/access/store/:id', async (context) =>
    context.json(await openStore(database, callerNetwork(context), storeId(context))),
  );
}

/** Whoever needs help may have no token. */
function answerReporters(api: Api, server: ServerContext, shares: FairShares): void {
  // Many phones share the address of their network.
  const helpSeekers = new RateLimit(600, 600);
  const reports = new RateLimit(30, 24 * 3600, tooManyReports);
  const textsOfNetwork = new RateLimit(1000, 24 * 3600, tooManyReports);
  const tickets = '/v1/support/tickets';
  api.use(`${tickets}/*`, limitBody(8), async (context, next) => {
    helpSeekers.count(callerNetwork(context));
    const installKey = context.req.header('x-kovani-install') ?? '';
    const support = await requireInstall(server, installKey, bearerToken(context));
    context.set('support', support);
    // Also a store that gets no more room can say so.
    const shop = isProven(support.device) ? support.device : null;
    await shares.take(context, support.device, (bytes) => withRoom(server, shop, bytes, next));
  });
  api.use(tickets, etag());
  api.get(tickets, async (context) =>
    context.json(await listTickets(context.var.support, readQuery(context, requests.ticketList))),
  );
  api.post(tickets, async (context) => {
    reports.count(context.var.support.install);
    textsOfNetwork.count(callerNetwork(context));
    return context.json(await openTicket(context.var.support, await readBody(context, requests.ticket)));
  });
  api.post(`${tickets}/:number/messages`, async (context) => {
    textsOfNetwork.count(callerNetwork(context));
    const reply = await readBody(context, requests.reply);
    return context.json(await replyToTicket(context.var.support, context.req.param('number'), reply));
  });
  api.put(`${tickets}/:number/attachments/:id`, async (context) => {
    const { number, id } = context.req.param();
    const photo = new Uint8Array(await context.req.arrayBuffer());
    return context.json(await keepTicketPhoto(context.var.support, number, id, photo));
  });
  api.post(`${tickets}/:number/close`, async (context) =>
    context.json(await closeTicket(context.var.support, context.req.param('number'))),
  );
  api.post(`${tickets}/:number/reopen`, async (context) =>
    context.json(await reopenTicket(context.var.support, context.req.param('number'))),
  );
}

/** Comes last, as all that follows needs a token: it says which device asks, and that alone says for which store. */
function answerDevices(api: Api, server: ServerContext, shares: FairShares): void {
  const devices = new RateLimit(400, 20);
  api.use(async (context, next) => {
    const device = await requireDevice(server.database, bearerToken(context));
    devices.count(device.id);
    context.set('device', { ...server, device });
    await next();
  });

  type Answer<Request> = (device: DeviceContext, request: Request) => Promise<unknown>;
  const answering =
    <Request>(shape: Shape<Request>, answer: Answer<Request>) =>
    async (context: Context<ApiEnvironment>) =>
      Response.json((await answer(context.var.device, await readBody(context, shape))) ?? {});
  const get = (path: string, answer: (device: DeviceContext) => Promise<object>) =>
    api.get(path, async (context) => context.json(await answer(context.var.device)));
  const post = <Request>(path: string, shape: Shape<Request>, answer: Answer<Request>) =>
    api.post(path, limitBody(0.5), answering(shape, answer));

  // What brings or takes much has its turn.
  const fairly = (context: Context<ApiEnvironment>, next: Next, isPacked = false) => {
    const { device } = context.var.device;
    const answer = (bytes: number) => withRoom(server, device, bytes, next, callerNetwork(context));
    return shares.take(context, device, answer, isPacked);
  };
  // Pushes alone may come packed.
  const fairlyUnpacked: MiddlewareHandler<ApiEnvironment> = (context, next) =>
    fairly(context, next, context.req.header('content-encoding') === 'gzip');
  const postMuch = <Request>(path: string, shape: Shape<Request>, answer: Answer<Request>) =>
    api.post(path, limitBody(8), fairly, answering(shape, answer));
  // Until 0.3.0 phones send a row however long it is, and go on only once they hear that it can't be kept.
  const [usualPush, longPush] = [limitBody(8), limitBody(32)];
  const limitPush: MiddlewareHandler<ApiEnvironment> = (context, next) =>
    (isProven(context.var.device.device) ? longPush : usualPush)(context, next);

  post('/v1/sync/join-codes', requests.joinCode, makeJoinCode);
  post('/v1/sync/register', requests.register, registerDevice);
  post('/v1/sync/off', requests.nothing, noteSyncOff);
  get('/v1/sync/devices', listDevices);
  post('/v1/sync/devices/remove', requests.removeDevice, removeDevice);
  api.post('/v1/sync/push', limitPush, fairlyUnpacked, answering(requests.push, push));
  api.get('/v1/sync/pull', fairly, async (context) =>
    context.json(await pull(context.var.device, readQuery(context, requests.pull))),
  );
  post('/v1/sync/claims', requests.claim, claimRecord);
  post('/v1/sync/claims/release', requests.release, releaseClaim);
  get('/v1/sync/push-key', readPushKey);
  post('/v1/sync/push-token', requests.pushToken, savePushToken);

  get('/v1/workshop/photos/usage', photoUsage);
  for (const [kind, path] of Object.entries(photoPaths)) {
    post(`${path}/missing`, requests.missingPhotos, (device, sent) => listMissingPhotos(device, kind, sent));
    const nameOf = (context: Context) => photoName(kind, context.req.param('id') ?? '');
    api.put(`${path}/:id`, limitBody(9), fairly, async (context) =>
      context.json(
        await storePhoto(context.var.device, nameOf(context), new Uint8Array(await context.req.arrayBuffer())),
      ),
    );
    api.get(`${path}/:id`, fairly, async (context) => {
      const { type, photo } = await readPhoto(context.var.device, nameOf(context));
      return context.body(photo, 200, { 'Content-Type': type });
    });
    api.delete(`${path}/:id`, async (context) => {
      await deletePhoto(context.var.device, nameOf(context));
      return context.json({});
    });
  }

  postMuch('/v1/devices/contacts', requests.contacts, keepContacts);
  postMuch('/v1/devices/report', requests.deviceReport, keepDeviceReport);
  get('/v1/devices/whatsapp', readWhatsAppSettings);
  post('/v1/devices/whatsapp', requests.whatsApp, saveWhatsAppSettings);
  post('/v1/devices/whatsapp/send', requests.sendMessages, sendMessages);
  postMuch('/v1/devices/public-profile', requests.publicProfile, publishUnsynced);
  postMuch('/v1/devices/public-profile/synced', requests.nothing, publishSyncedOutlets);
  postMuch('/v1/devices/public-profile/off', requests.offMap, takeOffMap);
  get('/v1/devices/email', mailStatus);
  post('/v1/devices/email', requests.mail, sendMail);
}

const tooManyReports = [
  'TOO_MANY_TICKETS',
  'Terlalu banyak laporan hari ini. Coba lagi besok atau chat WhatsApp tim Kovani.',
] as const;

const limitBody = (megabytes: number) =>
  bodyLimit({
    maxSize: megabytes * 1024 * 1024,
    onError: () => {
      throw new Refusal(413, 'FILE_TOO_LARGE', 'Kiriman ini terlalu besar untuk server.');
    },
  });
