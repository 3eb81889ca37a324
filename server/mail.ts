import { createTransport } from 'nodemailer';
import type { MailRequest, MailStatusAnswer } from '../src/core/server-api/messages.ts';
import { daysAgo } from '../src/core/time.ts';
import { hashOf } from './access/tokens.ts';
import type { Device, DeviceContext } from './context.ts';
import type { Database } from './database/database.ts';
import { RateLimit } from './rate-limit.ts';
import { Refusal } from './refusal.ts';
import { isProven } from './room.ts';
import { noteSent, sentAmong } from './sent-messages.ts';
import type { ServerSettings } from './settings.ts';

/** A daily report and some samples: enough for a shop, and of no use to who would like to write to strangers. */
const mailsOfStore = new RateLimit(20, 24 * 3600);
const mailsToReader = new RateLimit(20, 24 * 3600);
const mailsOfNewStores = new RateLimit(200, 24 * 3600);

const timeouts = { connectionTimeout: 10_000, greetingTimeout: 10_000, socketTimeout: 20_000 };

export async function mailStatus({ database, settings, device }: DeviceContext): Promise<MailStatusAnswer> {
  const refusal = canSendMail(settings) ? await refusalOfStore(database, device) : noMailServer();
  return { enabled: refusal === null, missing: refusal?.message ?? null };
}

type Mail = Omit<MailRequest, 'replyTo'>;

export async function sendMail(context: DeviceContext, mail: Mail): Promise<void> {
  const { database, settings, device } = context;
  if (!canSendMail(settings)) throw noMailServer();
  const refusal = await refusalOfStore(database, device);
  if (refusal) throw refusal;
  // The address itself isn't kept.
  const id = mail.day === undefined ? null : hashOf(`${mail.day} ${mail.to.toLowerCase()}`);
  if (id !== null && (await sentAmong(context, [id])).length > 0) return;
  mailsOfStore.count(device.storeId);
  mailsToReader.count(mail.to.toLowerCase());
  if (!isProven(device)) mailsOfNewStores.count('all');
  try {
    await deliver(settings, mail);
  } catch (error) {
    const advice = isAddressWrong(error as MailError)
      ? 'Periksa alamatnya, lalu coba lagi.'
      : 'Server email sedang bermasalah. Coba lagi nanti.';
    throw new Refusal(502, 'EMAIL_FAILED', `Email belum terkirim. ${advice}`);
  }
  if (id !== null) await noteSent(context, id);
}

const noMailServer = () => new Refusal(503, 'EMAIL_DISABLED', 'Server belum disiapkan untuk mengirim email.');

/** Anybody can open a store: one that has just come, or brings nothing, writes to nobody. */
async function refusalOfStore(database: Database, device: Device): Promise<Refusal | null> {
  const [synced] = await database.query('SELECT 1 FROM changes WHERE store_id = $1 LIMIT 1', [device.storeId]);
  if (synced && device.storeSince <= daysAgo(1)) return null;
  const message = synced
    ? 'Email baru bisa dikirim setelah data toko satu hari ada di server. Coba lagi besok.'
    : 'Email belum bisa dikirim. Cadangkan dulu data toko ke server (Pengaturan → Sinkronisasi), lalu tunggu satu hari.';
  return new Refusal(403, 'EMAIL_TOO_EARLY', message);
}

type MailSettings = ServerSettings & { smtpUrl: string; mailFrom: string };

export const canSendMail = (settings: ServerSettings): settings is MailSettings =>
  settings.smtpUrl !== null && settings.mailFrom !== null;

/** What goes wrong on the way to the mail server, or what that one has said. */
interface MailError extends Error {
  code?: string;
  command?: string;
  permanent?: boolean;
  response?: string;
  responseCode?: number;
}

/** The mail server doesn't know the reader. With 5.7 it says that it carries no mail for this server at all. */
const isAddressWrong = ({ command, permanent = false, response = '' }: MailError): boolean =>
  command === 'RCPT TO' && permanent && !/^\d+[ -]5\.7\./.test(response);

/** What fails is told to who runs the server, without names: "EAUTH 535" is a wrong password in SMTP_URL. */
export async function deliver(
  { smtpUrl, mailFrom }: MailSettings,
  { to, subject, message, fromName }: Mail,
): Promise<void> {
  const mail = { from: { name: fromName, address: mailFrom }, to: { name: '', address: to }, subject, text: message };
  try {
    await createTransport({ url: smtpUrl, ...timeouts }).sendMail(mail);
  } catch (error) {
    const { code = '', responseCode = '' } = error as MailError;
    console.error(`a mail was not sent: ${code} ${responseCode}`);
    throw error;
  }
}
