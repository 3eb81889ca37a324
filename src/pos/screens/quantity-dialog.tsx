import { useClose } from 'kovani_mobile_ui';
import { parseQtyMilli, requireWholeUnits } from '../../catalog/quantities.ts';
import { formatQtyMilli } from '../../core/formats.ts';
import { DecimalField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { requireQuantity } from '../order-line-entry.ts';

export interface ItemQuantityDialogProps {
  name: string;
  unitCode: string | null;
  /** Parts of the unit can be sold. */
  isDivisible?: boolean;
  /** What there is of it so far, in thousandths. */
  current?: number;
}

/** Asks how much of some goods is sold; closes with thousandths, of which zero means none. */
export function ItemQuantityDialog({ name, unitCode, isDivisible = true, current = 1000 }: ItemQuantityDialogProps) {
  const close = useClose<number>();
  const form = useForm({ quantity: formatQtyMilli(current) }, ({ quantity }) => {
    const qtyMilli = parseQtyMilli(quantity) === 0 ? 0 : requireQuantity(quantity);
    if (!isDivisible) requireWholeUnits(qtyMilli, unitCode);
    close(qtyMilli);
  });
  return (
    <FormDialog form={form} title={unitCode ? `Jumlah (${unitCode})` : 'Jumlah'} submitLabel="OK" submitId="qty-ok">
      <DecimalField label={name} autoFocus {...form.field('quantity')} data-testid="qty-field" />
    </FormDialog>
  );
}
