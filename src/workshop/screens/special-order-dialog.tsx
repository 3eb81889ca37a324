import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import { formatDayMonthTime, localDateOf } from '../../core/dates.ts';
import { call } from '../../screen_pieces/call.ts';
import { comingDays, DayField, isWithin } from '../../screen_pieces/day-field.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import type { OrderLine } from '../../service_orders/order-records.ts';
import type { PartOrderStart } from '../parts/part-order-start.ts';

interface SpecialOrderDialogProps extends Omit<PartOrderStart, 'missingDeposit'> {
  orderId: string;
  line: OrderLine;
}

const daysAhead = 180;

export interface OrderedPart {
  /** Where the order stands now. */
  status: string;
  supplierId: string | null;
}

/** Orders a part for a customer. */
export function SpecialOrderDialog({ orderId, line, suppliers, promisedAt }: SpecialOrderDialogProps) {
  const close = useClose<OrderedPart>();
  const mayBuy = useMay('purchasing.manage');
  const limits = comingDays(daysAhead);
  // Somebody may have noted before when it should come, and not where it is bought.
  const known = line.part_eta && isWithin(line.part_eta, limits) ? line.part_eta : '';
  const form = useForm({ supplierId: null as string | null, eta: known }, async ({ supplierId, eta }) => {
    const status = await call.workshop.orderSpecialPart(orderId, line.id, { supplierId, eta: eta || null });
    close({ status, supplierId });
  });
  const { eta } = form.values;
  const isPromisedEarlier = promisedAt !== null && eta > localDateOf(promisedAt);
  return (
    <FormDialog
      form={form}
      title={`Pesan ${line.description}`}
      submitLabel="Pesan"
      submitId="order-part-save"
      isReady={eta === '' || isWithin(eta, limits)}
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
          {mayBuy
            ? 'Belum ada supplier: tambah di menu Supplier. Part tetap tercatat dipesan.'
            : 'Supplier dipilih pemilik nanti.'}
        </Typography>
      )}
      <DayField id="order-part-eta" label="Perkiraan datang (boleh kosong)" limits={limits} {...form.field('eta')} />
      {isPromisedEarlier && (
        <Typography color="warning" data-testid="order-part-promise">
          Janji selesai ke pelanggan lebih awal: {formatDayMonthTime(promisedAt)}.
        </Typography>
      )}
    </FormDialog>
  );
}
