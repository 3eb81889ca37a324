import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { VehicleTypePicker } from '../../screen_pieces/vehicle-type-picker.tsx';
import type { VehicleHistory } from '../vehicles/vehicle-history.ts';

/** Changes what can be seen of a vehicle. */
export function VehicleEditDialog({ vehicle }: Pick<VehicleHistory, 'vehicle'>) {
  const close = useClose();
  const { id, plate, type, brand, model, color, note } = vehicle;
  const form = useForm(
    { type, brand: brand ?? '', model: model ?? '', color: color ?? '', note: note ?? '' },
    async (edit) => {
      await call.serviceOrders.editVehicle(id, edit);
      close();
    },
  );
  const words = { htmlInput: { autoCapitalize: 'words' } };
  return (
    <FormDialog form={form} title={`Ubah ${plate}`} submitLabel="Simpan" submitId="vehicle-save">
      <VehicleTypePicker {...form.choice('type')} />
      <TextField label="Merek (mis. Honda, Toyota)" {...form.field('brand')} slotProps={words} />
      <TextField label="Model (mis. Beat, Avanza)" {...form.field('model')} slotProps={words} />
      <TextField label="Warna" {...form.field('color')} slotProps={words} />
      <TextField label="Catatan" multiline minRows={2} {...form.field('note')} />
    </FormDialog>
  );
}
