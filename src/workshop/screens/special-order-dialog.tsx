import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import { longDateText, ymdText } from '../../core/dates.ts';
import { call } from '../../core/screens/call.ts';
import { FormDialog } from '../../core/screens/form-dialog.tsx';
import { SelectField } from '../../core/screens/select-field.tsx';
import { useForm } from '../../core/screens/use-form.ts';
import type { OrderLine } from '../../service_orders/order-records.ts';
import type { PartOrderStart } from '../parts/part-order-start.ts';

interface SpecialOrderDialogProps extends Pick<PartOrderStart, 'suppliers'> {
  orderId: string;
  line: OrderLine;
}

const daysAhead = 180;

/** Orders a part for a customer, and closes with where the order stands then. */
export function SpecialOrderDialog({ orderId, line, suppliers }: SpecialOrderDialogProps) {
  const close = useClose<string>();
  const form = useForm({ supplierId: null as string | null, eta: '' }, async ({ supplierId, eta }) => {
    close(await call.workshop.orderSpecialPart(orderId, line.id, { supplierId, eta: eta || null }));
  });
  const now = new Date();
  const limits = { min: ymdText(now), max: ymdText(new Date(now.getTime() + daysAhead * 86_400_000)) };
  const { eta } = form.values;
  return (
    <FormDialog
      form={form}
      title={`Pesan ${line.description}`}
      submitLabel="Pesan"
      submitId="order-part-save"
      isReady={eta === '' || (eta >= limits.min && eta <= limits.max)}
    >
      {suppliers.length > 0 ? (
        <SelectField
          id="order-part-supplier"
          label="Supplier"
          options={[{ id: null, name: 'Belum ditentukan' }, ...suppliers]}
          {...form.choice('supplierId')}
        />
      ) : (
        <Typography color="textSecondary">
          Supplier bisa dipilih oleh pemilik / gudang. Part tetap tercatat dipesan.
        </Typography>
      )}
      <TextField
        type="date"
        label="Perkiraan datang (boleh kosong)"
        {...form.field('eta', eta ? longDateText(eta) : ' ')}
        slotProps={{ inputLabel: { shrink: true }, htmlInput: { ...limits, 'data-testid': 'order-part-eta' } }}
      />
    </FormDialog>
  );
}
