import Build from '@mui/icons-material/BuildOutlined';
import Settings from '@mui/icons-material/SettingsOutlined';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import { useState } from 'react';
import { amountFieldText, amountFromField, formatQtyMilli } from '../../core/formats.ts';
import type { Row } from '../../core/schema/contract.ts';
import { DecimalField, MoneyField } from '../../core/screens/fields.tsx';
import { FormDialog } from '../../core/screens/form-dialog.tsx';
import { ToggleChoice } from '../../core/screens/toggle-choice.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import { type FreeLine, type FreeLineForm, freeLineFromForm, requireQuantity } from '../order-line-entry.ts';

type OrderLine = Pick<Row<'service_order_lines'>, 'description' | 'unit_price' | 'qty_milli'>;

interface LineEditDialogProps {
  line: OrderLine;
  mayChangePrice: boolean;
}

/** Changes how much of something an order gets, and its price. */
export function LineEditDialog({ line, mayChangePrice }: LineEditDialogProps) {
  const close = useClose<Pick<FreeLine, 'unitPrice' | 'qtyMilli'>>();
  const [quantity, setQuantity] = useState(formatQtyMilli(line.qty_milli));
  const [price, setPrice] = useState(amountFieldText(line.unit_price));
  const save = useAction(async () =>
    close({
      qtyMilli: requireQuantity(quantity),
      unitPrice: mayChangePrice ? amountFromField(price) : line.unit_price,
    }),
  );
  return (
    <FormDialog title={line.description} submitLabel="Simpan" submitId="line-save" onSubmit={save.run}>
      <DecimalField
        label="Jumlah"
        helperText="Boleh pecahan, mis. 0,8 liter"
        autoFocus
        value={quantity}
        onChange={(event) => setQuantity(event.target.value)}
        data-testid="line-qty"
      />
      {mayChangePrice ? (
        <MoneyField
          label="Harga satuan"
          value={price}
          onChange={(event) => setPrice(event.target.value)}
          data-testid="line-price"
        />
      ) : (
        <Typography color="textSecondary">Harga dari katalog. Mengubah harga butuh hak Supervisor ke atas.</Typography>
      )}
    </FormDialog>
  );
}

interface QuantityDialogProps {
  title: string;
  unitCode: string | null;
}

/** Asks how much of something from the catalogue an order gets; closes with thousandths. */
export function QuantityDialog({ title, unitCode }: QuantityDialogProps) {
  const close = useClose<number>();
  const [quantity, setQuantity] = useState('1');
  const add = useAction(async () => close(requireQuantity(quantity)));
  return (
    <FormDialog title={title} submitLabel="Tambah" submitId="qty-ok" onSubmit={add.run}>
      <DecimalField
        label="Jumlah"
        unit={unitCode}
        helperText="Boleh pecahan, mis. 0,8"
        autoFocus
        value={quantity}
        onChange={(event) => setQuantity(event.target.value)}
        data-testid="qty-field"
      />
    </FormDialog>
  );
}

const lineKinds = {
  SERVICE: (
    <>
      <Build />
      Jasa
    </>
  ),
  PART: (
    <>
      <Settings />
      Part
    </>
  ),
};

/** Takes a line that no catalogue knows. */
export function FreeLineDialog() {
  const close = useClose<FreeLine>();
  const [form, setForm] = useState<FreeLineForm>({ kind: null, description: '', quantity: '1', unitPrice: '' });
  const change = (part: Partial<FreeLineForm>) => setForm((earlier) => ({ ...earlier, ...part }));
  const add = useAction(async () => close(freeLineFromForm(form)));
  return (
    <FormDialog title="Tulis sendiri" submitLabel="Tambah" submitId="free-ok" onSubmit={add.run}>
      <div>
        <Typography gutterBottom>Ini jasa atau part?</Typography>
        <ToggleChoice id="free-kind" options={lineKinds} value={form.kind} onChange={(kind) => change({ kind })} />
      </div>
      <TextField
        label="Keterangan"
        value={form.description}
        onChange={(event) => change({ description: event.target.value })}
        slotProps={{ htmlInput: { autoCapitalize: 'sentences', 'data-testid': 'free-desc' } }}
      />
      <DecimalField
        label="Jumlah"
        value={form.quantity}
        onChange={(event) => change({ quantity: event.target.value })}
      />
      <MoneyField
        label="Harga satuan"
        value={form.unitPrice}
        onChange={(event) => change({ unitPrice: event.target.value })}
        data-testid="free-price"
      />
    </FormDialog>
  );
}
