import { actionLabels, entityLabels } from '../core/activity-labels.ts';
import { formatDayMonthTime } from '../core/dates.ts';
import type { ActivityEntry } from './activity-log.ts';

/** "Void · Transaksi" */
export const activityTitle = ({ action, entity }: ActivityEntry): string =>
  `${labelOf(actionLabels, action)} · ${labelOf(entityLabels, entity)}`;

/** What only later versions write is shown as it is stored. */
const labelOf = (labels: Readonly<Record<string, string>>, name: string): string => labels[name] ?? name;

/** "5 Jan 09:07 · Budi · Toko Utama · H2 · salah harga" */
export const activityDetails = ({ at, userName, locationName, deviceCode, note }: ActivityEntry): string =>
  [formatDayMonthTime(at), userName ?? 'Sistem', locationName, deviceCode, note].filter(Boolean).join(' · ');

const sensitiveActions = [
  'VOID',
  'REFUND',
  'CANCEL',
  'DELETE',
  'UPDATE_RESET_PIN',
  'DEACTIVATE',
  'ARCHIVE',
  'PRICE_CHANGE',
  'APPROVE',
  'REJECT',
  'PIN_LOCKED',
  'CLOCK_BACK',
];

/** What an owner should look at twice: money given back, things removed, prices and rights changed. */
export const isSensitiveActivity = ({ action, entity }: Pick<ActivityEntry, 'action' | 'entity'>): boolean =>
  sensitiveActions.includes(action) ||
  entity === 'roles' ||
  (entity === 'users' && action !== 'LOGIN' && action !== 'LOGOUT');
