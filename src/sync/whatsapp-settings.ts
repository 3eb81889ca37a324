import * as v from 'valibot';
import { askServer, type ServerRequest } from '../core/api-client.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { WhatsAppAnswer, WhatsAppRequest } from '../core/server-api/messages.ts';
import type { AppServices } from '../core/services.ts';
import { hasBusinessProfile } from '../core/settings.ts';
import { saveWhatsAppRelayStatus } from './outgoing-messages.ts';
import { requireServerToken } from './server-token.ts';

const flag = v.fallback(v.boolean(), false);
const text = v.fallback(v.string(), '');

const settingsShape = v.object({
  serverReady: flag,
  enabled: flag,
  available: flag,
  mode: v.fallback(v.picklist(['text', 'template']), 'text'),
  phoneNumberId: text,
  templateName: text,
  templateLang: v.fallback(v.string(), 'id'),
  tokenSet: flag,
  tokenHint: text,
  tokenUnreadable: flag,
});

/** How the store's own number sends messages. The server keeps that for all devices, and its access token for itself. */
export const loadWhatsAppSettings = ({ services }: RequestContext): Promise<WhatsAppAnswer> =>
  askForSettings(services, { method: 'GET' });

export const saveWhatsAppSettings = (
  { services }: RequestContext,
  { accessToken, ...settings }: WhatsAppRequest,
): Promise<WhatsAppAnswer> =>
  askForSettings(services, {
    method: 'POST',
    json: {
      ...settings,
      phoneNumberId: settings.phoneNumberId.trim(),
      accessToken: accessToken?.trim() || null,
      templateName: settings.templateName.trim(),
      templateLang: settings.templateLang.trim(),
    },
  });

async function askForSettings(
  { database, serverAccess }: AppServices,
  request: Pick<ServerRequest, 'method' | 'json'>,
): Promise<WhatsAppAnswer> {
  requireServerToken(serverAccess);
  const path = '/api/v1/devices/whatsapp';
  const settings = await askServer(serverAccess, { ...request, path, timeoutSeconds: 20 }, settingsShape);
  saveWhatsAppRelayStatus(database, settings);
  return settings;
}

const pauseMs = 6 * 60 * 60_000;
const askedAt = new WeakMap<AppServices, number>();

/** Hears now and then whether another device has switched the sending on or off. */
export async function keepWhatsAppStatus(services: AppServices): Promise<void> {
  if (!hasBusinessProfile(services.database) || services.serverAccess.apiToken() === null) return;
  if (Date.now() - (askedAt.get(services) ?? Number.NEGATIVE_INFINITY) <= pauseMs) return;
  askedAt.set(services, Date.now());
  // Without an answer the known state stays.
  await askForSettings(services, { method: 'GET' }).catch(() => undefined);
}
