/*
 * Asks for the mechanic's advice and for when the vehicle should return, by odometer, by date or
 * by both. The fields start from what the newest state of the order says, or else from the values
 * passed in. Saving stores them on the order and closes with true, while skipping closes with true
 * and stores nothing, so the result does not tell the caller which of the two happened.
 */
import Button from '@mui/material/Button';
import InputAdornment from '@mui/material/InputAdornment';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import { groupThousands, numberFromField } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { comingDays, DayField, isWithin } from '../../screen_pieces/day-field.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import type { NextService } from '../../service_orders/workshop-details.ts';
import type { ServiceOrderView } from '../order-view.ts';
import { useNewestOrder } from './use-newest-order.ts';

interface NextServiceDialogProps {
  order: ServiceOrderView;
  /** What was agreed before, or the workshop's own rule. */
  start: NextService;
}

/**
 * How many days ahead the date may lie, at most.
 */
const daysAhead = 1100;

/** Asks when the vehicle should come again. Closes with true when the order can go on, noted or not. */
export function NextServiceDialog({ order, start }: NextServiceDialogProps) {
  const close = useClose<boolean>();
  // A next service already noted on the order replaces the passed-in start as a whole, not field
  // by field.
  const agreed = useNewestOrder(order).road.nextService ?? start;
  // The form works with text, so null becomes an empty field. The odometer is compared with null
  // and not just tested, so a 0 would still be shown.
  const known = {
    advice: agreed.advice ?? '',
    km: agreed.km === null ? '' : groupThousands(agreed.km),
    date: agreed.date ?? '',
  };
  const form = useForm(
    known,
    async ({ advice, km, date }) => {
      // Undoes the conversion above: the grouped number is read back and an empty date becomes
      // null.
      await call.workshop.saveNextService(order.id, { advice, km: numberFromField(km), date: date || null });
      // Reached only once the save has succeeded, so a failure does not let the order go on.
      close(true);
    },
    { check: ({ km }) => ({ km: Number.isNaN(numberFromField(km)) ? 'KM harus angka' : undefined }) },
  );
  const { date } = form.values;
  // An empty date may be saved, but any other must lie within these limits before the submit
  // button is ready. The odometer is checked separately by the form, which rejects text that gives
  // no number.
  const limits = comingDays(daysAhead);
  // Skipping is disabled while the form is busy, so it cannot close the dialog in the middle of a
  // save.
  return (
    <FormDialog
      form={form}
      title="Saran & servis berikutnya"
      submitLabel="Simpan & selesai"
      submitId="next-save"
      isReady={date === '' || isWithin(date, limits)}
      otherActions={
        <Button disabled={form.busy} data-testid="next-skip" onClick={() => close(true)}>
          Lewati
        </Button>
      }
    >
      <TextField
        label="Saran mekanik (boleh kosong)"
        placeholder="mis. Kampas rem belakang ganti bulan depan"
        multiline
        {...form.field('advice')}
        slotProps={{ htmlInput: { autoCapitalize: 'sentences', 'data-testid': 'next-advice' } }}
      />
      <TextField
        label="Servis berikutnya di KM"
        {...form.field('km')}
        slotProps={{
          input: { endAdornment: <InputAdornment position="end">km</InputAdornment> },
          htmlInput: { inputMode: 'numeric', autoComplete: 'off', 'data-testid': 'next-km' },
        }}
      />
      <DayField id="next-date" label="Atau tanggal (boleh kosong)" limits={limits} {...form.field('date')} />
      <Typography variant="body2" color="textSecondary">
        Muncul di nota & daftar jatuh tempo servis; mana yang lebih dulu.
      </Typography>
      <Typography variant="body2" color="textSecondary">
        "Lewati" tetap memakai jadwal biasa. KM dan tanggal dikosongkan: tidak ada pengingat.
      </Typography>
    </FormDialog>
  );
}
