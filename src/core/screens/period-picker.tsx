/*
 * Lets the user choose a report period, by a chip for a ready-made one or by picking two days in a
 * dialog. The chosen period belongs to the caller: both ways end in `onChanged` with a complete
 * new selection, and the chips are drawn from `period` alone.
 */
import CalendarMonth from '@mui/icons-material/CalendarMonthOutlined';
import Stack from '@mui/material/Stack';
import type { ReactNode } from 'react';
import { ymdText } from '../dates.ts';
import {
  customPeriod,
  type PeriodPreset,
  type PeriodSelection,
  periodLabel,
  periodPresets,
  selectPeriodPreset,
} from '../periods.ts';
import { useDatePicker } from './date-picker.tsx';
import { ChoiceChip } from './filters.tsx';

interface PeriodPickerProps {
  period: PeriodSelection;
  onChanged: (period: PeriodSelection) => void;
}

export function PeriodPicker({ period, onChanged }: PeriodPickerProps) {
  const { pickDateRange } = useDatePicker();
  const pickDays = async () => {
    // Taken at each tap. The dialog allows days from 1 January five years back up to today: in
    // 2025, from 2020-01-01.
    const today = new Date();
    const days = await pickDateRange({
      title: 'Pilih tanggal laporan',
      initial: [ymdText(period.start), ymdText(period.end)],
      first: `${today.getFullYear() - 5}-01-01`,
      last: ymdText(today),
    });
    // Without an answer the period stays as it was. The dialog has already put the earlier day
    // first; both are handed over as midnight at the start of the day.
    if (days) onChanged(customPeriod(startOf(days[0]), startOf(days[1])));
  };
  // A `preset` of null marks days the user picked; the last chip is then selected and shows those
  // days instead of its invitation.
  return (
    <PeriodPresetChips chosen={period.preset} onChoose={(preset) => onChanged(selectPeriodPreset(preset))}>
      <ChoiceChip
        id="period-custom"
        icon={<CalendarMonth />}
        label={period.preset ? 'Pilih tanggal' : periodLabel(period)}
        selected={period.preset === null}
        onClick={pickDays}
      />
    </PeriodPresetChips>
  );
}

interface PeriodPresetChipsProps {
  chosen: PeriodPreset | null;
  onChoose: (preset: PeriodPreset) => void;
  /** What can be chosen besides. */
  children?: ReactNode;
}

/** The quick periods, for lists that know no others. */
export function PeriodPresetChips({ chosen, onChoose, children }: PeriodPresetChipsProps) {
  // The chips follow the order of the keys in `periodPresets`. They scroll sideways instead of
  // wrapping, so the row keeps its height.
  return (
    <Stack direction="row" sx={{ gap: 1, overflowX: 'auto' }}>
      {(Object.keys(periodPresets) as PeriodPreset[]).map((preset) => (
        <ChoiceChip
          key={preset}
          id={`period-${preset}`}
          label={periodPresets[preset]}
          selected={preset === chosen}
          onClick={() => onChoose(preset)}
        />
      ))}
      {children}
    </Stack>
  );
}

/** In local time, unlike a day's text alone. */
const startOf = (day: string): Date => new Date(`${day}T00:00`);
