import { formatDayMonthTime } from '../../core/dates.ts';
import { AppError } from '../../core/errors.ts';
import { isQuietTime } from '../../core/quiet-hours.ts';
import { isoUtc } from '../../core/time.ts';
import { debtBookConfig } from './debt-book-config.ts';

export type DebtMessageAction = 'REMIND' | 'SHARE_LINK';

/** What the policy looks at. */
export interface ReminderContactState {
  displayName: string;
  kind: string;
  theyOwe: number;
  /** Null where nobody has decided: staff is not reminded then, and everybody else is. */
  remindOn: boolean | null;
  remindStoppedAt: string | null;
  disputedAt: string | null;
}

const hourMs = 60 * 60 * 1000;

/**
 * Why a message must not go to a contact now, or null when it may. Quiet hours (QUIET) are for the user to decide on; all
 * other reasons are final. Earlier messages of both kinds count, the oldest first.
 */
export function applyReminderPolicy(
  action: DebtMessageAction,
  contact: ReminderContactState,
  sentAt: readonly string[],
  now: Date,
): AppError | null {
  const { dayHours, weekDays, perWeek } = debtBookConfig.limits;
  const refusal = action === 'REMIND' ? findWishAgainstReminders(contact) : null;
  if (refusal) return refusal;

  const agoMs = (time: string) => now.getTime() - Date.parse(time);
  const latest = sentAt.at(-1);
  if (latest !== undefined && agoMs(latest) < dayHours * hourMs) {
    return new AppError(
      'DAY_LIMIT',
      `Pesan terakhir ke ${contact.displayName} dikirim ${formatDayMonthTime(latest)}. ${sendAgainText(latest, dayHours)}`,
    );
  }
  if (action === 'SHARE_LINK') return null;
  const weekHours = weekDays * 24;
  const firstThatCounts = sentAt.filter((time) => agoMs(time) < weekHours * hourMs).at(-perWeek);
  // Fewer than the limit leave the place of the first empty.
  if (firstThatCounts !== undefined) {
    return new AppError('WEEK_LIMIT', `Sudah 3 pengingat dalam 7 hari. ${sendAgainText(firstThatCounts, weekHours)}`);
  }
  return findQuietHours(now);
}

function findWishAgainstReminders(contact: ReminderContactState): AppError | null {
  const { displayName, kind, theyOwe, remindOn, remindStoppedAt, disputedAt } = contact;
  if (theyOwe < 1) return new AppError('NOTHING_DUE', 'Tidak ada sisa utang untuk diingatkan.');
  if (remindStoppedAt) {
    return new AppError(
      'STOPPED',
      `${displayName} meminta berhenti diingatkan. Anda masih bisa mencatat dan membagikan tautan.`,
    );
  }
  if (disputedAt) {
    return new AppError(
      'DISPUTED',
      `${displayName} menandai catatan Tidak sesuai. Bicarakan dulu, lalu tandai Sudah dibicarakan.`,
    );
  }
  const isStaff = kind === 'STAFF';
  if (remindOn ?? !isStaff) return null;
  return new AppError(
    'OFF',
    isStaff
      ? 'Pengingat WA untuk karyawan mati. Nyalakan di halaman kontak bila perlu.'
      : 'Pengingat WA untuk kontak ini mati. Nyalakan di halaman kontak.',
  );
}

function findQuietHours(now: Date): AppError | null {
  const { quietNight, quietMorning, limits } = debtBookConfig;
  if (!isQuietTime(now)) return null;
  return new AppError('QUIET', now.getHours() < limits.quietTo ? quietMorning : quietNight);
}

const sendAgainText = (time: string, hours: number): string =>
  `Kirim lagi mulai ${formatDayMonthTime(isoUtc(new Date(Date.parse(time) + hours * hourMs)))}.`;
