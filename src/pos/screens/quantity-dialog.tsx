import { useClose } from 'kovani_mobile_ui';
import { useState } from 'react';
import { parseQtyMilli, requireWholeUnits } from '../../catalog/quantities.ts';
import { formatQtyMilli } from '../../core/formats.ts';
import { DecimalField } from '../../core/screens/fields.tsx';
import { FormDialog } from '../../core/screens/form-dialog.tsx';
import { useAction } from '../../core/screens/use-action.ts';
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
  const [text, setText] = useState(formatQtyMilli(current));
  const finish = useAction(async () => {
    const qtyMilli = parseQtyMilli(text) === 0 ? 0 : requireQuantity(text);
    if (!isDivisible) requireWholeUnits(qtyMilli, unitCode);
    close(qtyMilli);
  });
  return (
    <FormDialog
      title={unitCode ? `Jumlah (${unitCode})` : 'Jumlah'}
      submitLabel="OK"
      submitId="qty-ok"
      onSubmit={finish.run}
    >
      <DecimalField
        label={name}
        autoFocus
        value={text}
        onChange={(event) => setText(event.target.value)}
        data-testid="qty-field"
      />
    </FormDialog>
  );
}
