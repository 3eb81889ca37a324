/*
 * Lists the days of the week with their opening times, and lets each be closed or given other
 * times. The editor holds no hours itself: every change builds a new week and hands it to
 * onChanged, and the owner passes it back in as hours. Times are asked for in a dialog that
 * returns a whole day, or nothing when it is dismissed.
 */
import FormControlLabel from '@mui/material/FormControlLabel';
import List from '@mui/material/List';
import ListItem from '@mui/material/ListItem';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemText from '@mui/material/ListItemText';
import Switch from '@mui/material/Switch';
import TextField from '@mui/material/TextField';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { weekdayNames } from '../../core/dates.ts';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { type OpeningDay, type OpeningHours, openingDays, usualOpeningDay } from '../opening-hours.ts';

interface OpeningHoursEditorProps {
  hours: OpeningHours;
  /**
   * Gets the complete week, not just the changed day.
   */
  onChanged: (hours: OpeningHours) => void;
}

export function OpeningHoursEditor({ hours, onChanged }: OpeningHoursEditorProps) {
  const { showDialog } = useNavigator();
  return (
    <List disablePadding>
      {openingDays.map((key, index) => {
        // Found by position, so weekdayNames must start with the same day as openingDays and run
        // in the same order.
        const name = weekdayNames[index] as string;
        // A day without an entry counts as closed. It still takes the usual times, so that opening
        // it with the switch or the dialog starts from something sensible.
        const day = hours[key] ?? { ...usualOpeningDay, closed: true };
        // Copies the week rather than changing it, as the object belongs to the parent. The switch
        // likewise changes just the closed flag: a day of 09:00–17:00 set to closed and back has
        // its times again.
        const change = (changed: OpeningDay) => onChanged({ ...hours, [key]: changed });
        const askTimes = async () => {
          // Dismissing the dialog gives no day, and then nothing is changed.
          const changed = await showDialog<OpeningDay>(<OpeningTimesDialog name={name} day={day} />);
          if (changed) change(changed);
        };
        return (
          <ListItem
            key={key}
            data-testid={`hours-${key}`}
            disablePadding
            divider
            secondaryAction={
              <FormControlLabel
                label="Libur"
                labelPlacement="start"
                control={<Switch checked={day.closed} onChange={(_, closed) => change({ ...day, closed })} />}
              />
            }
          >
            <ListItemButton onClick={askTimes}>
              <ListItemText primary={name} secondary={day.closed ? 'Libur' : `${day.open}–${day.close}`} />
            </ListItemButton>
          </ListItem>
        );
      })}
    </List>
  );
}

/** The browser's own time fields; Android opens its clock for them. */
function OpeningTimesDialog({ name, day }: { name: string; day: OpeningDay }) {
  const close = useClose<OpeningDay>();
  // Choosing times also opens the day: confirming the dialog on a closed day clears its closed
  // flag. The times go back through close to the waiting showDialog; nothing is saved to the store
  // here.
  const form = useForm({ open: day.open, close: day.close }, (times) => close({ ...times, closed: false }));
  // A time input gives an empty text while it is cleared or incomplete, and a day needs both
  // times.
  const isReady = form.values.open !== '' && form.values.close !== '';
  // Keeps the label raised, because the browser draws its own hour and minute marks even in an
  // empty time field and the label would lie over them.
  const slotProps = { inputLabel: { shrink: true } };
  return (
    <FormDialog form={form} title={name} submitLabel="Pakai" isReady={isReady}>
      <TextField type="time" label="Buka" {...form.field('open')} slotProps={slotProps} />
      <TextField type="time" label="Tutup" {...form.field('close')} slotProps={slotProps} />
    </FormDialog>
  );
}
