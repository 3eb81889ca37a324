import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { groupThousands } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useSupervisor } from '../../screen_pieces/use-supervisor.tsx';
import { VehicleTypePicker } from '../../screen_pieces/vehicle-type-picker.tsx';
import { odometerFromForm } from '../odometer.ts';
import type { ServiceOrderView } from '../order-view.ts';
import { OdometerFields } from './odometer-fields.tsx';
import { useNewestOrder } from './use-newest-order.ts';

interface OrderDetailsDialogProps {
  order: ServiceOrderView;
  /** What the vehicle showed at the visit before. */
  lastKm: number | null;
}

/** Puts right what was noted as the vehicle came in, and takes down what was found since. */
export function OrderDetailsDialog({ order, lastKm }: OrderDetailsDialogProps) {
  const close = useClose();
  const withSupervisor = useSupervisor();
  const { id, details } = useNewestOrder(order);
  const known = {
    type: details.vehicleType,
    odometer: details.odometer === null ? '' : groupThousands(details.odometer),
    odometerIsReset: details.odometerReset !== null,
    odometerReason: details.odometerReset ?? '',
    complaint: details.complaint,
    diagnosis: details.diagnosis ?? '',
  };
  const form = useForm(known, async ({ type, complaint, diagnosis, ...reading }) => {
    // Only what is another now: a colleague may be changing the rest.
    const change = {
      ...(type !== known.type && { vehicleType: type }),
      ...(reading.odometer !== known.odometer && odometerFromForm(reading, lastKm, known.odometer !== '')),
      ...(complaint !== known.complaint && { complaint }),
      ...(diagnosis !== known.diagnosis && { diagnosis }),
    };
    // Another type may cost less, for work that is done.
    await withSupervisor((approval) => call.workshop.changeWorkshopDetails(id, change, approval));
    close();
  });
  return (
    <FormDialog form={form} title="Ubah data order" submitLabel="Simpan" submitId="details-save">
      <VehicleTypePicker {...form.choice('type')} />
      <OdometerFields id="details-km" label="KM saat masuk" form={form} last={lastKm} />
      <TextField
        label="Keluhan pelanggan"
        multiline
        {...form.field('complaint')}
        slotProps={{ htmlInput: { autoCapitalize: 'sentences', 'data-testid': 'details-complaint' } }}
      />
      <TextField
        label="Diagnosa mekanik"
        multiline
        {...form.field('diagnosis')}
        slotProps={{ htmlInput: { autoCapitalize: 'sentences', 'data-testid': 'details-diagnosis' } }}
      />
    </FormDialog>
  );
}
