import { useClose } from 'kovani_mobile_ui';
import { useState } from 'react';
import { parseQtyMilli } from '../../catalog/quantities.ts';
import { formatQtyMilli } from '../../core/formats.ts';
import { DecimalField } from '../../core/screens/fields.tsx';
import { FormDialog } from '../../core/screens/form-dialog.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import { requireQuantity } from '../order-line-entry.ts';

interface QuantityDialogProps {
  title: string;
  unitCode: string | null;
  /** What there is of it so far, in thousandths; zero is an answer then, and takes it away. */
  current?: number;
}

/** Asks how much of something is sold; closes with thousandths. */
export function QuantityDialog({ title, unitCode, current }: QuantityDialogProps) {
  const close = useClose<number>();
  const [text, setText] = useState(formatQtyMilli(current ?? 1000));
  const isNew = current === undefined;
  const finish = useAction(async () => close(!isNew && parseQtyMilli(text) === 0 ? 0 : requireQuantity(text)));
  return (
    <FormDialog title={title} submitLabel={isNew ? 'Tambah' : 'OK'} submitId="qty-ok" onSubmit={finish.run}>
      <DecimalField
        label="Jumlah"
        unit={unitCode}
        helperText={isNew && 'Boleh pecahan, mis. 0,8'}
        autoFocus
        value={text}
        onChange={(event) => setText(event.target.value)}
        data-testid="qty-field"
      />
    </FormDialog>
  );
}
