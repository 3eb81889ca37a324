import { useState } from 'react';
import { daysAfter, isoUtc, nowIso } from '../../core/time.ts';
import { dateTimeFieldText } from '../../screen_pieces/date-time-field.tsx';

/** For the field that says when money was paid or taken: now, unless somebody has chosen an earlier time. */
export function usePaidAt() {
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
    // Only who has chosen a time means an earlier one than now.
    timeOf: (at: string) => (at === now ? nowIso() : isoUtc(new Date(at))),
  };
}
