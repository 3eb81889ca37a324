import { shortDateText, timeText, ymdText } from '../../core/dates.ts';
import { pad2 } from '../../core/formats.ts';
import { keptBackups } from '../../core/kept-days.ts';
import type { BackupFile } from '../../platform/backup-files.ts';

const pattern = /^kovani-\d{8}-\d{6}(-[a-z0-9-]+)?\.sqlite$/;
const timeLength = 'kovani-20260307-090503'.length;

/** Why a backup was made, where nobody asked for it. */
export type BackupKind = 'auto' | 'sebelum-pembaruan' | 'sebelum-pulihkan' | 'sebelum-gabung' | 'rusak';

export type BackupName = `kovani-${string}.sqlite`;

/** "kovani-20260307-090503-auto.sqlite", in local time. */
export const backupName = (time: Date, kind?: BackupKind): BackupName =>
  `${timePart(time)}${kind ? `-${kind}` : ''}.sqlite` as BackupName;

const timePart = (time: Date): string =>
  `kovani-${ymdText(time).replaceAll('-', '')}-${pad2(time.getHours())}${pad2(time.getMinutes())}${pad2(time.getSeconds())}`;

export const isBackupOf = (name: string, kind: BackupKind): boolean => name.endsWith(`-${kind}.sqlite`);

/** The only copy of what was sold before the device joined another store: that one's backups don't take its place. */
export const isOfLeftStore = (name: string): boolean => isBackupOf(name, 'sebelum-gabung');

/** The same of what was sold before somebody went back to an older backup, from the newest on. */
export const ofReplacedStores = (files: readonly BackupFile[], now: Date): BackupFile[] =>
  newestFirst(files, now)
    .filter(({ name }) => isBackupOf(name, 'sebelum-pulihkan'))
    .slice(0, keptBackups.replacedStores);

export const isBackupName = (name: string): name is BackupName => pattern.test(name);

/** When a backup was made, by its name. */
export function backupTime(name: string): Date {
  const [, ...parts] = /^kovani-(\d{4})(\d\d)(\d\d)-(\d\d)(\d\d)(\d\d)/.exec(name) ?? [];
  const [year = 0, month = 1, day = 1, hour = 0, minute = 0, second = 0] = parts.map(Number);
  return new Date(year, month - 1, day, hour, minute, second);
}

/** "7 Mar 2026 09:05" */
export function backupTimeText(name: string): string {
  const time = backupTime(name);
  return `${shortDateText(time)} ${timeText(time)}`;
}

/**
 * Backups from the newest on. Those that a wrong clock has dated ahead come last: nobody knows when they were made, and
 * they would outlive all others.
 */
export function newestFirst(files: readonly BackupFile[], now: Date): BackupFile[] {
  const isAhead = ({ name }: BackupFile) => name.slice(0, timeLength) > timePart(now);
  const byName = files.filter(({ name }) => isBackupName(name)).sort((one, other) => (one.name < other.name ? 1 : -1));
  return [...byName.filter((file) => !isAhead(file)), ...byName.filter(isAhead)];
}
