import { useClose } from 'kovani_mobile_ui';
import { useState } from 'react';
import { parseQtyMilli } from '../../catalog/quantities.ts';
import { formatQtyMilli } from '../../core/formats.ts';
import { DecimalField } from '../../core/screens/fields.tsx';
import { FormDialog } from '../../core/screens/form-dialog.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import { requireQuantity } from '../order-line-entry.ts';

interface ItemQuantityDialogProps {
  name: string;
  unitCode: string | null;
  /** What there is of it so far, in thousandths. */
  current?: number;
}

/** Asks how much of some goods is sold; closes with thousandths, of which zero means none. */
export function ItemQuantityDialog({ name, unitCode, current = 1000 }: ItemQuantityDialogProps) {
  const close = useClose<number>();
  const [text, setText] = useState(formatQtyMilli(current));
  const finish = useAction(async () => close(parseQtyMilli(text) === 0 ? 0 : requireQuantity(text)));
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
