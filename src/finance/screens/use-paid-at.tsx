import { useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import type { TakenCash } from '../../cash/short-count.ts';
import { formatDayMonthTime } from '../../core/dates.ts';
import { AppError } from '../../core/errors.ts';
import { formatRupiah } from '../../core/formats.ts';
import { daysAfter, isoUtc, nowIso } from '../../core/time.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { dateTimeFieldText } from '../../screen_pieces/date-time-field.tsx';
import { useMayCall } from '../../screen_pieces/session.tsx';

/** For the field that says when money was paid or taken: now, unless somebody has chosen an earlier time. */
export function usePaidAt() {
  const { showDialog } = useNavigator();
  const mayCall = useMayCall();
  const [last] = useState(() => new Date());
  const first = new Date(daysAfter(last, -365));
  const now = dateTimeFieldText(last);
  return {
    now,
    range: { first, last },
    problemOf: (at: string) =>
      at >= dateTimeFieldText(first) && at <= dateTimeFieldText(new Date())
        ? undefined
        : 'Pilih waktu dalam setahun terakhir',
    /**
     * Who notes late what was taken mostly leaves the field as it is, or tells when it came to the bank: so the count that missed
     * it before is named.
     */
    async timeOf(at: string, taken: TakenCash): Promise<string> {
      const told = at === now ? null : isoUtc(new Date(at));
      const count = mayCall(call.cash.loadShortCount) ? await call.cash.loadShortCount(taken) : null;
      if (!count || (told !== null && told <= count.at)) return told ?? nowIso();
      const wasTaken = await showDialog<boolean>(
        <ConfirmDialog
          title={`Diambil sebelum laci dihitung ${formatDayMonthTime(count.at)}?`}
          text={`Waktu itu kurang ${formatRupiah(count.missing)}.`}
          cancelLabel="Tidak, sesudahnya"
          confirmLabel="Ya, sebelumnya"
        />,
      );
      if (wasTaken === undefined) throw new AppError('CANCELLED', 'Dibatalkan');
      return wasTaken ? count.takenAt : (told ?? nowIso());
    },
  };
}
