/*
 * Asks for one day or a range of days in a dialog and hands the answer back as a promise. Each
 * picker opens a dialog through the navigator; the dialog keeps the days in a form, and submitting
 * that form closes it with the result. The limits go both to the fields and to the readiness check
 * of the form.
 */
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { type DayKey, ymdText } from '../core/dates.ts';
import { birthDateStart, firstBirthDate } from './birth-date.ts';
import { DayField, type DayLimits, isWithin } from './day-field.tsx';
import { FormDialog } from './form-dialog.tsx';
import { useForm } from './use-form.ts';

interface DayChoice extends DayLimits {
  initial: DayKey;
  title?: string;
}

interface DayRangeChoice extends DayLimits {
  initial: DayRange;
  title: string;
}

type DayRange = readonly [from: DayKey, to: DayKey];

/** Each gives what was chosen, or undefined when the user changed their mind. */
export function useDatePicker() {
  const { showDialog } = useNavigator();
  const pickDate = (choice: DayChoice) => showDialog<DayKey>(<DayDialog {...choice} />);
  return {
    pickDate,
    /** `known` is the text of the field that the birthday goes into. */
    pickBirthDate: (known: string) => {
      // Read on each call, so that an app left open past midnight takes the new day as the limit.
      const today = ymdText(new Date());
      const initial = birthDateStart(known, today);
      return pickDate({ title: 'Tanggal lahir', initial, first: firstBirthDate, last: today });
    },
    pickDateRange: (choice: DayRangeChoice) => showDialog<DayRange>(<DayRangeDialog {...choice} />),
  };
}

function DayDialog({ initial, first, last, title = 'Pilih tanggal' }: DayChoice) {
  const close = useClose<DayKey>();
  const form = useForm({ day: initial }, ({ day }) => close(day));
  const limits = { first, last };
  // An emptied field isn't ready either: as text, "" sorts before any first day.
  return (
    <FormDialog form={form} title={title} submitLabel="Pakai" isReady={isWithin(form.values.day, limits)}>
      <DayField label="Tanggal" limits={limits} {...form.field('day')} />
    </FormDialog>
  );
}

/**
 * The days may stand in either order while the form is open, and only the submit sorts them: from
 * "2026-03-10" to "2026-03-02" closes with ["2026-03-02", "2026-03-10"].
 */
function DayRangeDialog({ initial, first, last, title }: DayRangeChoice) {
  const close = useClose<DayRange>();
  // Whoever fills in the later day first means the same days.
  const form = useForm({ from: initial[0], to: initial[1] }, ({ from, to }) =>
    close(from <= to ? [from, to] : [to, from]),
  );
  // Each day is held against the limits by itself, which is enough because swapping them later
  // changes neither.
  const { from, to } = form.values;
  const limits = { first, last };
  return (
    <FormDialog form={form} title={title} submitLabel="Pakai" isReady={isWithin(from, limits) && isWithin(to, limits)}>
      <DayField label="Dari" limits={limits} {...form.field('from')} />
      <DayField label="Sampai" limits={limits} {...form.field('to')} />
    </FormDialog>
  );
}
