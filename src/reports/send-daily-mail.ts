import * as v from 'valibot';
import { ownerRequestContext } from '../core/access.ts';
import { askServer, tellServer } from '../core/api-client.ts';
import { businessInfoFor } from '../core/business-info.ts';
import type { AppDatabase } from '../core/database/database.ts';
import { type DayKey, dayBefore } from '../core/dates.ts';
import { AppError, errorText, fail } from '../core/errors.ts';
import { orNull } from '../core/json.ts';
import type { RequestContext } from '../core/request-context.ts';
import type { MailRequest, MailStatusAnswer } from '../core/server-api/messages.ts';
import type { AppServices } from '../core/services.ts';
import { nowIso } from '../core/time.ts';
import { catchUpWithOthers } from '../sync/catch-up.ts';
import { requireServerToken } from '../sync/server-token.ts';
import { dailyReportFigures } from './daily-figures.ts';
import { type DailyEmailSettings, loadDailyEmailSettings, updateDailyEmailSettings } from './daily-mail-settings.ts';
import { type DailyMail, dailyReportText } from './daily-mail-text.ts';

/** The day before is whole by then, and its owner is getting up. */
const firstHour = 6;

type Outcome = 'SENT' | 'OFF' | 'NO_ADDRESS' | 'TOO_EARLY' | 'ALREADY_SENT' | 'BUSY' | 'FAILED';

interface DailyReportResult {
  status: Outcome;
  /** Why it failed. */
  message?: string;
}

const sending = new WeakSet<AppDatabase>();

/** Once a day, at the first occasion after six: yesterday's report goes to the address that the owner gave. */
export async function runDailyReport(services: AppServices): Promise<void> {
  const { status, message } = await sendDailyReport(services);
  if (status === 'FAILED') services.errorLog.recordError(new Error(`daily report: ${message}`), null, 'app');
}

/** Sends yesterday's report. A sample goes out at any time, and the regular one still follows. */
export async function sendDailyReport(
  services: AppServices,
  { isSample = false }: { isSample?: boolean } = {},
): Promise<DailyReportResult> {
  const { database } = services;
  const settings = loadDailyEmailSettings(database);
  const { to } = settings;
  const now = new Date();
  const day = dayBefore(now);
  if (!isSample && !settings.enabled) return { status: 'OFF' };
  if (to === null) return { status: 'NO_ADDRESS' };
  if (!isSample && now.getHours() < firstHour) return { status: 'TOO_EARLY' };
  if (!isSample && settings.lastSentFor === day) return { status: 'ALREADY_SENT' };
  if (sending.has(database)) return { status: 'BUSY' };

  sending.add(database);
  try {
    await mailReport(services, to, day, isSample);
  } catch (error) {
    const message = errorText(error);
    updateDailyEmailSettings(database, { lastError: message, lastAttemptAt: nowIso() });
    return { status: 'FAILED', message };
  } finally {
    sending.delete(database);
  }
  const at = nowIso();
  const regular = isSample ? {} : { lastSentFor: day, lastSentAt: at };
  updateDailyEmailSettings(database, { lastError: null, lastAttemptAt: at, ...regular });
  return { status: 'SENT' };
}

async function mailReport(services: AppServices, to: string, day: DayKey, isSample: boolean): Promise<void> {
  // Nobody sends a correction for what another phone had sold.
  if (!(await catchUpWithOthers(services))) {
    throw new AppError('NOT_CAUGHT_UP', 'Data dari HP lain belum masuk. Periksa sambungan internet.');
  }
  const owner = ownerRequestContext(services) ?? fail(new AppError('SETUP_REQUIRED', 'Belum ada pemilik toko'));
  const { subject, body } = reportOf(owner, day);
  const mail: MailRequest = {
    ...{ to, subject, message: body, replyTo: null, fromName: storeName(owner) },
    ...(!isSample && { day }),
  };
  await tellServer(services.serverAccess, { method: 'POST', path: mailPath, json: mail, timeoutSeconds: 30 });
}

const mailPath = '/api/v1/devices/email';
const statusShape = v.object({ enabled: v.fallback(v.boolean(), false), missing: orNull(v.string()) });

/** Asks the server whether it mails this shop's reports, and fails with what is missing. */
export async function checkMailCanGoOut({ services: { serverAccess } }: RequestContext): Promise<true> {
  requireServerToken(serverAccess);
  const request = { method: 'GET', path: mailPath, timeoutSeconds: 15 } as const;
  const { enabled, missing } = await askServer<MailStatusAnswer>(serverAccess, request, statusShape);
  if (!enabled) throw new AppError('EMAIL_DISABLED', missing ?? 'Server belum disiapkan untuk mengirim email.');
  return true;
}

const reportOf = (context: RequestContext, day: DayKey): DailyMail =>
  dailyReportText(dailyReportFigures(context, day), storeName(context));

const storeName = ({ database }: RequestContext): string => businessInfoFor(database, null).name || 'Toko';

export interface DailyEmailPage {
  settings: DailyEmailSettings;
  /** What would go out now. */
  example: DailyMail;
}

export const loadDailyEmailPage = (context: RequestContext): DailyEmailPage => ({
  settings: loadDailyEmailSettings(context.database),
  example: reportOf(context, dayBefore(new Date())),
});

export async function sendSampleDailyReport({ services }: RequestContext): Promise<void> {
  const { status, message = 'Laporan gagal dikirim' } = await sendDailyReport(services, { isSample: true });
  if (status === 'NO_ADDRESS') throw new AppError(status, 'Isi dan simpan alamat e-mail penerima dulu');
  if (status !== 'SENT') throw new AppError(status, message);
}
