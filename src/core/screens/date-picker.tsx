/*
 * Lets a screen ask for a day, a birthday or a range of days and await the answer. The hook opens
 * a dialog through the navigator; the dialog keeps the choice in its own state and hands it back
 * through `useClose`. Days travel as text, and comparing that text decides both whether an answer
 * lies within the limits and which day of a range comes first.
 */
import TextField from '@mui/material/TextField';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import { type DayKey, longDateText, ymdText } from '../dates.ts';
import { birthDateStart, firstBirthDate } from './birth-date.ts';
import { FormDialog } from './form-dialog.tsx';

/**
 * Both ends are themselves allowed.
 */
interface DayLimits {
  first: DayKey;
  last: DayKey;
}

interface DayChoice extends DayLimits {
  initial: DayKey;
  title?: string;
}

interface DayRangeChoice extends DayLimits {
  initial: DayRange;
  title: string;
}

/**
 * While the dialog is open its pair may stand in either order; only submitting puts the earlier
 * day first.
 */
type DayRange = readonly [from: DayKey, to: DayKey];

/** Each gives what was chosen, or undefined when the user changed their mind. */
export function useDatePicker() {
  const { showDialog } = useNavigator();
  const pickDate = (choice: DayChoice) => showDialog<DayKey>(<DayDialog {...choice} />);
  return {
    pickDate,
    /** `known` is the text of the field that the birthday goes into. */
    pickBirthDate: (known: string) => {
      // Read at every call, so that an app left open past midnight doesn't keep yesterday as the
      // last day.
      const today = ymdText(new Date());
      const initial = birthDateStart(known, today);
      return pickDate({ title: 'Tanggal lahir', initial, first: firstBirthDate, last: today });
    },
    pickDateRange: (choice: DayRangeChoice) => showDialog<DayRange>(<DayRangeDialog {...choice} />),
  };
}

function DayDialog({ initial, first, last, title = 'Pilih tanggal' }: DayChoice) {
  const close = useClose<DayKey>();
  const [day, setDay] = useState(initial);
  return (
    <FormDialog title={title} submitLabel="Pakai" isReady={isWithin(day, { first, last })} onSubmit={() => close(day)}>
      <DayField label="Tanggal" day={day} limits={{ first, last }} onChanged={setDay} />
    </FormDialog>
  );
}

function DayRangeDialog({ initial, first, last, title }: DayRangeChoice) {
  const close = useClose<DayRange>();
  const [[from, to], setRange] = useState(initial);
  const limits = { first, last };
  return (
    <FormDialog
      title={title}
      submitLabel="Pakai"
      isReady={isWithin(from, limits) && isWithin(to, limits)}
      // Whoever fills in the later day first means the same days.
      onSubmit={() => close(from <= to ? [from, to] : [to, from])}
    >
      <DayField label="Dari" day={from} limits={limits} onChanged={(day) => setRange([day, to])} />
      <DayField label="Sampai" day={to} limits={limits} onChanged={(day) => setRange([from, day])} />
    </FormDialog>
  );
}

/**
 * Text order is calendar order here, since year, month and day follow each other at fixed width:
 * '2024-09-30' < '2024-10-01'. A cleared field gives an empty text, which sorts before any day, so
 * the dialog can't be submitted.
 */
const isWithin = (day: DayKey, { first, last }: DayLimits): boolean => day >= first && day <= last;

interface DayFieldProps {
  label: string;
  day: DayKey;
  limits: DayLimits;
  onChanged: (day: DayKey) => void;
}

/** The browser's own field; Android opens its calendar for it. */
function DayField({ label, day, limits, onChanged }: DayFieldProps) {
  // `min` and `max` steer the browser's calendar, but a typed day outside them still reaches
  // `onChanged`; that is why the dialogs check with `isWithin`. The single space keeps the helper
  // line's height when there is no day.
  return (
    <TextField
      type="date"
      label={label}
      value={day}
      onChange={(event) => onChanged(event.target.value)}
      // A phone set to English writes the month first.
      helperText={day ? longDateText(day) : ' '}
      slotProps={{ inputLabel: { shrink: true }, htmlInput: { min: limits.first, max: limits.last } }}
    />
  );
}
