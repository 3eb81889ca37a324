import { actionLabels, entityLabels } from '../core/activity-labels.ts';
import { formatDayMonthTime } from '../core/dates.ts';
import { formatRupiah } from '../core/formats.ts';
import type { ActivityEntry } from './activity-log.ts';

/** "Void · Transaksi INV-20260105-0001" */
export const activityTitle = ({ action, entity, subject }: ActivityEntry): string =>
  `${labelOf(actionLabels, action)} · ${labelOf(entityLabels, entity)} ${subject ?? ''}`.trim();

/** What only later versions write is shown as it is stored. */
const labelOf = (labels: Readonly<Record<string, string>>, name: string): string => labels[name] ?? name;

/** "Rp50.000 → Rp55.000 · 5 Jan 09:07 · Budi · Toko Utama · H2 · disetujui Ani · salah harga" */
export function activityDetails(entry: ActivityEntry): string {
  const { at, userName, approverName, locationName, deviceCode, note, priceBefore, priceAfter } = entry;
  const isOther = priceBefore !== null && priceAfter !== null && priceBefore !== priceAfter;
  const prices = isOther && `${formatRupiah(priceBefore)} → ${formatRupiah(priceAfter)}`;
  // Before the note, of which a long one is cut.
  const approval = approverName && `disetujui ${approverName}`;
  return [prices, formatDayMonthTime(at), userName ?? 'Sistem', locationName, deviceCode, approval, note]
    .filter(Boolean)
    .join(' · ');
}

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
