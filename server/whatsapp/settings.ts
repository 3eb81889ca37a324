import { validationError } from '../../src/core/errors.ts';
import type { WhatsAppAnswer, WhatsAppRequest } from '../../src/core/server-api/messages.ts';
import type { DeviceContext } from '../context.ts';
import { Refusal } from '../refusal.ts';
import { seal, unseal } from '../sealed.ts';

interface StoredSettings extends Omit<WhatsAppRequest, 'accessToken'> {
  /** Only sealed does the store's token lie in the database, and to a device it never goes. */
  sealedToken: string | null;
  tokenHint: string;
}

const untouched: StoredSettings = {
  enabled: false,
  // Plain texts reach only those who have just written to the shop.
  mode: 'template',
  phoneNumberId: '',
  templateName: '',
  templateLang: 'id',
  sealedToken: null,
  tokenHint: '',
};

export async function loadWhatsApp({ database, settings, device }: DeviceContext) {
  const [stored = untouched] = await database.query<StoredSettings>(
    `SELECT enabled, mode, phone_number_id AS "phoneNumberId", template_name AS "templateName",
       template_lang AS "templateLang", sealed_token AS "sealedToken", token_hint AS "tokenHint"
     FROM whatsapp_settings WHERE store_id = $1`,
    [device.storeId],
  );
  const { secretKey } = settings;
  const accessToken =
    secretKey !== null && stored.sealedToken !== null ? unseal(secretKey, device.storeId, stored.sealedToken) : null;
  return { ...stored, accessToken };
}

export async function readWhatsAppSettings(context: DeviceContext): Promise<WhatsAppAnswer> {
  const { accessToken, sealedToken, ...stored } = await loadWhatsApp(context);
  return {
    ...stored,
    serverReady: context.settings.secretKey !== null,
    available: accessToken !== null && stored.phoneNumberId !== '',
    tokenSet: sealedToken !== null,
    tokenUnreadable: sealedToken !== null && accessToken === null,
  };
}

export async function saveWhatsAppSettings(context: DeviceContext, change: WhatsAppRequest): Promise<WhatsAppAnswer> {
  const { database, settings, device } = context;
  if (settings.secretKey === null) {
    throw new Refusal(503, 'WHATSAPP_NOT_READY', 'Server belum disiapkan untuk WhatsApp otomatis. Hubungi penjual.');
  }
  const stored = await loadWhatsApp(context);
  if (change.enabled) {
    if (!change.phoneNumberId || !(change.accessToken ?? stored.accessToken)) {
      throw validationError('Isi Phone number ID dan access token dulu.');
    }
    if (change.mode === 'template' && !change.templateName) throw validationError('Isi nama template dulu.');
  }
  // Whoever switches it on with the stored token tries that anew: it is sealed once more, and its hint says no more of it.
  const accessToken = change.accessToken ?? (change.enabled ? stored.accessToken : null);
  await database.query(
    `INSERT INTO whatsapp_settings (store_id, enabled, mode, phone_number_id, template_name, template_lang,
       sealed_token, token_hint)
     VALUES ($1, $2, $3, $4, $5, $6, $7, $8)
     ON CONFLICT (store_id) DO UPDATE SET enabled = excluded.enabled, mode = excluded.mode,
       phone_number_id = excluded.phone_number_id, template_name = excluded.template_name,
       template_lang = excluded.template_lang, sealed_token = excluded.sealed_token, token_hint = excluded.token_hint`,
    [
      device.storeId,
      change.enabled,
      change.mode,
      change.phoneNumberId,
      change.templateName,
      change.templateLang || untouched.templateLang,
      accessToken ? seal(settings.secretKey, device.storeId, accessToken) : stored.sealedToken,
      accessToken ? hintOf(accessToken) : stored.tokenHint,
    ],
  );
  return readWhatsAppSettings(context);
}

const hintOf = (accessToken: string): string => `…${accessToken.slice(-4)}`;

/** False when another token was entered meanwhile: no two that were sealed are the same. */
export async function switchOffRefused(
  { database, device }: DeviceContext,
  { accessToken, sealedToken }: { accessToken: string; sealedToken: string | null },
): Promise<boolean> {
  const switchedOff = await database.query(
    `UPDATE whatsapp_settings SET enabled = false, token_hint = $3 WHERE store_id = $1 AND sealed_token = $2
     RETURNING store_id`,
    [device.storeId, sealedToken, `${hintOf(accessToken)}, ditolak WhatsApp`],
  );
  return switchedOff.length > 0;
}
