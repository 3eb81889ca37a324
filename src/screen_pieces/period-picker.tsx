/*
 * Draws a row of chips for choosing a period: one for each preset, and a last one that opens a
 * date range dialog. The chosen period isn't kept here: a tap goes out through `onChanged`, and
 * the chips change when the parent hands back a new `period`. Each new period also runs the effect
 * that scrolls the chosen chip into sight.
 */
import CalendarMonth from '@mui/icons-material/CalendarMonthOutlined';
import Stack from '@mui/material/Stack';
import { largeLetters } from 'kovani_mobile_ui';
import { useEffect, useRef } from 'react';
import { ymdText } from '../core/dates.ts';
import {
  customPeriod,
  type PeriodPreset,
  type PeriodSelection,
  periodLabel,
  periodPresets,
  selectPeriodPreset,
} from '../core/periods.ts';
import { useDatePicker } from './date-picker.tsx';
import { ChoiceChip } from './filters.tsx';

interface PeriodPickerProps {
  period: PeriodSelection;
  onChanged: (period: PeriodSelection) => void;
}

/** For all lists and reports that look at some days. */
export function PeriodPicker({ period, onChanged }: PeriodPickerProps) {
  const { pickDateRange } = useDatePicker();
  const row = useRef<HTMLDivElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: picked days make a long label, of which a phone shows half
  useEffect(() => showChosen(row.current as HTMLDivElement), [period]);
  const pickDays = async () => {
    // Read at each tap, so a screen left open past midnight still offers the right last day.
    const today = new Date();
    const days = await pickDateRange({
      title: 'Pilih tanggal laporan',
      initial: [ymdText(period.start), ymdText(period.end)],
      first: `${today.getFullYear() - 5}-01-01`,
      last: ymdText(today),
    });
    // No answer from the dialog leaves the period as it was. Both days go on as their local
    // midnight, the last one too.
    if (days) onChanged(customPeriod(startOf(days[0]), startOf(days[1])));
  };
  return (
    <Stack
      ref={row}
      direction="row"
      sx={{ position: 'relative', gap: 1, overflowX: 'auto', [largeLetters]: { flexWrap: 'wrap' } }}
    >
      {(Object.keys(periodPresets) as PeriodPreset[]).map((preset) => (
        <ChoiceChip
          key={preset}
          id={`period-${preset}`}
          label={periodPresets[preset]}
          selected={preset === period.preset}
          onClick={() => onChanged(selectPeriodPreset(preset))}
        />
      ))}
      <ChoiceChip
        id="period-custom"
        icon={<CalendarMonth />}
        label={period.preset ? 'Pilih tanggal' : periodLabel(period)}
        selected={period.preset === null}
        onClick={pickDays}
      />
    </Stack>
  );
}

/** Moves the row sideways only: the list around it stays where it is. */
function showChosen(row: HTMLElement): void {
  const chosen = row.querySelector<HTMLElement>('[aria-pressed="true"]');
  if (!chosen) return;
  // `offsetLeft` counts from the row only because the row is positioned.
  const { offsetLeft, offsetWidth } = chosen;
  // Scrolls no further than needed. With a row 360 wide at 0, a chip at 300 that is 100 wide gives
  // max(0, 40) = 40. For a chip wider than the row, the outer min lets its beginning win over its
  // end.
  row.scrollLeft = Math.min(offsetLeft, Math.max(row.scrollLeft, offsetLeft + offsetWidth - row.clientWidth));
}

/** In local time, unlike a day's text alone. */
const startOf = (day: string): Date => new Date(`${day}T00:00`);
