/*
 * Records the circumstances of a visit: odometer reading, complaint, lift, promised time and, for
 * a car intake, fuel level and belongings. It keeps no state of its own; each part reads the
 * shared intake form and writes its change straight back. What the workshop offers, such as its
 * lifts, comes in through the start data, and the known vehicle supplies the last odometer
 * reading.
 */
import ChevronRight from '@mui/icons-material/ChevronRight';
import Close from '@mui/icons-material/Close';
import Event from '@mui/icons-material/EventOutlined';
import Card from '@mui/material/Card';
import IconButton from '@mui/material/IconButton';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import TextField from '@mui/material/TextField';
import { SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { formatDayMonthTime } from '../../core/dates.ts';
import { ChipRow, ChoiceChip } from '../../screen_pieces/filters.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import type { Form } from '../../screen_pieces/use-form.ts';
import type { Vehicle } from '../../service_orders/vehicles/vehicle-records.ts';
import { usualComplaints } from '../check-details.ts';
import { fuelLabels } from '../fuel-labels.ts';
import { type IntakeForm, isCarIntake, vehicleOnForm, withComplaint } from '../intake-form.ts';
import type { IntakeStart } from '../intake-start.ts';
import { OdometerFields } from './odometer-fields.tsx';
import { PromisedTimeDialog } from './promised-time-dialog.tsx';

/**
 * Shared with the work part of the intake, which takes the same three values.
 */
export interface IntakePartProps {
  form: Form<IntakeForm>;
  start: IntakeStart;
  /**
   * Null when the plate belongs to no known vehicle; the odometer field then has no last reading
   * to show.
   */
  known: Vehicle | null;
}

/** How the vehicle comes in, and what the customer says about it. */
export function IntakeVisit({ form, start, known }: IntakePartProps) {
  const { values } = form;
  // The complaint chips act as buttons, not as choices: a tap passes the text so far and the
  // chip's wording to withComplaint and puts the result in the field below, where it can be edited
  // further. That is why they are never shown as selected. Lifts have no id besides their name, so
  // the names must differ from each other; the null option stands for a lift not yet decided.
  return (
    <>
      <SectionHeader title="KM & keluhan" />
      <OdometerFields
        id="entry-km"
        label={vehicleOnForm(values, known).type === 'OTHER' ? 'KM saat masuk (boleh kosong)' : 'KM saat masuk'}
        form={form}
        last={known?.odometer ?? null}
      />
      <ChipRow>
        {usualComplaints.map((complaint) => (
          <ChoiceChip
            key={complaint}
            id={`complaint-${complaint}`}
            label={complaint}
            selected={false}
            onClick={() => form.change({ complaint: withComplaint(values.complaint, complaint) })}
          />
        ))}
      </ChipRow>
      <TextField
        label="Keluhan pelanggan"
        multiline
        minRows={2}
        {...form.field('complaint')}
        slotProps={{ htmlInput: { autoCapitalize: 'sentences', 'data-testid': 'entry-complaint' } }}
      />
      {isCarIntake(values, known, start.mode) && <CarFields form={form} />}
      {start.bays.length > 0 && (
        <SelectField
          id="entry-bay"
          label="Lift"
          options={[{ id: null, name: 'Belum ditentukan' }, ...start.bays.map((bay) => ({ id: bay, name: bay }))]}
          {...form.choice('bay')}
        />
      )}
      <PromisedTime form={form} />
    </>
  );
}

function CarFields({ form }: { form: Form<IntakeForm> }) {
  // Holds one key of fuelLabels or null. Tapping the chosen level again clears it, so a level
  // chosen by mistake can be taken back: with a chosen, tapping b gives b, and tapping b once more
  // gives null.
  const { fuel } = form.values;
  return (
    <>
      <SectionHeader title="BBM & barang di kendaraan" />
      <ChipRow>
        {Object.entries(fuelLabels).map(([level, label]) => (
          <ChoiceChip
            key={level}
            id={`fuel-${level}`}
            label={label}
            selected={level === fuel}
            onClick={() => form.change({ fuel: level === fuel ? null : level })}
          />
        ))}
      </ChipRow>
      <TextField label="Barang di kendaraan (mis. payung, STNK di dasbor)" multiline {...form.field('belongings')} />
    </>
  );
}

function PromisedTime({ form }: { form: Form<IntakeForm> }) {
  const { promisedAt } = form.values;
  const { showDialog } = useNavigator();
  // This row is a button and not a text field, so the error of the field is fetched separately and
  // shown by hand, as the red second line and as aria-invalid.
  const { error, helperText } = form.mark('promisedAt');
  const choose = async () => {
    // The dialog gets the present time, so that an earlier promise can be adjusted.
    const chosen = await showDialog<string>(<PromisedTimeDialog promisedAt={promisedAt} />);
    // Undefined means that the dialog was left without a choice, and the earlier time stays.
    // Clearing it goes through the button with the cross, which sets null.
    if (chosen !== undefined) form.change({ promisedAt: chosen });
  };
  return (
    <Card sx={{ display: 'flex', alignItems: 'center' }}>
      <ListItemButton data-testid="entry-promised" aria-invalid={error} onClick={choose}>
        <ListItemIcon>
          <Event />
        </ListItemIcon>
        <ListItemText
          primary={promisedAt ? `Janji selesai ${formatDayMonthTime(promisedAt)}` : 'Janji selesai (boleh kosong)'}
          secondary={helperText}
          slotProps={{ secondary: { color: 'error' } }}
        />
        {promisedAt === null && <ChevronRight />}
      </ListItemButton>
      {promisedAt !== null && (
        <IconButton aria-label="Hapus" onClick={() => form.change({ promisedAt: null })}>
          <Close />
        </IconButton>
      )}
    </Card>
  );
}
