import { createTransport } from 'nodemailer';
import type { MailRequest, MailStatusAnswer } from '../src/core/server-api.ts';
import type { DeviceContext } from './context.ts';
import { RateLimit } from './rate-limit.ts';
import { Refusal } from './refusal.ts';
import type { ServerSettings } from './settings.ts';

/** A daily report and some samples; whoever opens a store can't use the server to send anything else. */
const mailsOfStore = new RateLimit(20, 24 * 3600);

const timeouts = { connectionTimeout: 10_000, greetingTimeout: 10_000, socketTimeout: 20_000 };

export const mailStatus = async ({ settings }: DeviceContext): Promise<MailStatusAnswer> => ({
  enabled: canSendMail(settings),
});

export async function sendMail({ settings, device }: DeviceContext, mail: MailRequest): Promise<void> {
  if (!canSendMail(settings)) throw new Refusal(503, 'EMAIL_DISABLED', 'Server belum disiapkan untuk mengirim email.');
  mailsOfStore.count(device.storeId);
  try {
    await deliver(settings, mail);
  } catch {
    throw new Refusal(502, 'EMAIL_FAILED', 'Email belum terkirim. Periksa alamatnya, lalu coba lagi nanti.');
  }
}

type MailSettings = ServerSettings & { smtpUrl: string; mailFrom: string };

export const canSendMail = (settings: ServerSettings): settings is MailSettings =>
  settings.smtpUrl !== null && settings.mailFrom !== null;

export async function deliver(
  { smtpUrl, mailFrom }: MailSettings,
  { to, subject, message, replyTo, fromName }: MailRequest,
): Promise<void> {
  await createTransport({ url: smtpUrl, ...timeouts }).sendMail({
    from: { name: fromName, address: mailFrom },
    to: { name: '', address: to },
    replyTo: replyTo ?? undefined,
    subject,
    text: message,
  });
}
