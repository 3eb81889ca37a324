/*
 * Three dialogs ask for the quantity of an order line, and two of them can take a price as well.
 * They work alike: useForm keeps the fields as text, the submit handler turns them into numbers
 * and checks them, and close is reached only when no check throws. Quantities are counted in
 * thousandths, so 0,8 litre is 800 and one piece is 1000. None of the dialogs writes to the order;
 * the opener gets the values and does that.
 */
import Build from '@mui/icons-material/BuildOutlined';
import Settings from '@mui/icons-material/SettingsOutlined';
import Alert from '@mui/material/Alert';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import type { ReactNode } from 'react';
import { requireWholeUnits } from '../../catalog/quantities.ts';
import { amountFieldText, amountFromField, formatQtyMilli } from '../../core/formats.ts';
import type { Row } from '../../core/schema/contract.ts';
import { DecimalField, MoneyField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { withWholeQuantities } from '../../screen_pieces/list-row.tsx';
import { ToggleChoice } from '../../screen_pieces/toggle-choice.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { type FreeLine, type FreeLineForm, freeLineFromForm, requireQuantity } from '../order-line-entry.ts';

type OrderLine = Pick<Row<'service_order_lines'>, 'description' | 'unit_price' | 'qty_milli'>;

interface LineEditDialogProps {
  line: OrderLine;
  mayChangePrice: boolean;
  /** What the line is counted in, where there are no parts of one. */
  wholeUnit: string | null;
}

/** Changes how much of something an order gets, and its price. */
export function LineEditDialog({ line, mayChangePrice, wholeUnit }: LineEditDialogProps) {
  const close = useClose<Pick<FreeLine, 'unitPrice' | 'qtyMilli'>>();
  // A price of 0 counts as not set yet, and the cursor then starts there. If the user may change
  // the price and there is one already, neither field takes the focus.
  const wantsPrice = mayChangePrice && line.unit_price === 0;
  const form = useForm(
    { quantity: formatQtyMilli(line.qty_milli), price: amountFieldText(line.unit_price) },
    ({ quantity, price }) => {
      // Throws before anything is closed if the text is no usable quantity, so the dialog stays
      // open with what was typed.
      const qtyMilli = requireQuantity(quantity);
      // An unchanged quantity skips the check. A line that already stands at 1500 in a whole unit
      // can thus still get a new price, while changing it to 2500 is refused.
      if (wholeUnit !== null && qtyMilli !== line.qty_milli) requireWholeUnits(qtyMilli, wholeUnit);
      // Without the right to change prices the line's own price goes back untouched, whatever the
      // form holds.
      close({ qtyMilli, unitPrice: mayChangePrice ? amountFromField(price) : line.unit_price });
    },
  );
  return (
    <FormDialog form={form} title={withWholeQuantities(line.description)} submitLabel="Simpan" submitId="line-save">
      <DecimalField
        label="Jumlah"
        // Whoever may change both says which: a price that is typed as a quantity bills millions.
        autoFocus={!mayChangePrice}
        unit={wholeUnit}
        {...form.field('quantity', wholeUnit === null ? 'Boleh pecahan, mis. 0,8 liter' : undefined)}
        data-testid="line-qty"
      />
      {mayChangePrice ? (
        <MoneyField label="Harga satuan" autoFocus={wantsPrice} {...form.field('price')} data-testid="line-price" />
      ) : (
        <Typography color="textSecondary">Harga dari katalog. Mengubah harga butuh hak Supervisor ke atas.</Typography>
      )}
    </FormDialog>
  );
}

interface QuantityDialogProps {
  title: string;
  unitCode: string | null;
  /** Parts of the unit can be sold. */
  isDivisible: boolean;
}

/** Asks how much of something from the catalogue an order gets; closes with thousandths. */
export function QuantityDialog({ title, unitCode, isDivisible }: QuantityDialogProps) {
  const close = useClose<number>();
  // Submitting without typing gives one unit, 1000 thousandths.
  const form = useForm({ quantity: '1' }, ({ quantity }) => {
    const qtyMilli = requireQuantity(quantity);
    // There is no earlier quantity to spare here, so each entry for an undivided unit is checked:
    // 2 passes as 2000, 0,8 is refused as 800.
    if (!isDivisible) requireWholeUnits(qtyMilli, unitCode);
    close(qtyMilli);
  });
  return (
    <FormDialog form={form} title={withWholeQuantities(title)} submitLabel="Tambah" submitId="qty-ok">
      <DecimalField
        label="Jumlah"
        unit={unitCode}
        autoFocus
        {...form.field('quantity', isDivisible ? 'Boleh pecahan, mis. 0,8' : undefined)}
        data-testid="qty-field"
      />
    </FormDialog>
  );
}

/**
 * The keys are the values that the form stores as its kind; the elements are just what the buttons
 * show.
 */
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

/**
 * The two props are independent. A finding fills in the description and quantity and turns the
 * dialog from adding into pricing. The warning about stock appears only with a finding, children
 * and the kind PART together, since its advice is to pick from the catalogue instead.
 */
interface FreeLineDialogProps {
  /** What a mechanic has written down, and waits for its price. */
  finding?: Pick<OrderLine, 'description' | 'qty_milli'>;
  /** Stands above the fields. */
  children?: ReactNode;
}

/** Takes a line that no catalogue knows. */
export function FreeLineDialog({ finding, children }: FreeLineDialogProps) {
  const close = useClose<FreeLine>();
  // Without a finding the line starts blank, at a quantity of one.
  const { description, qty_milli } = finding ?? { description: '', qty_milli: 1000 };
  // Kind and price start unset even for a finding: whether it is labour or a part, and what it
  // costs, is left for the user to say. The price is empty and not 0, so nothing looks priced
  // already.
  const known = { kind: null, description, quantity: formatQtyMilli(qty_milli), unitPrice: '' };
  // freeLineFromForm does the conversion of all four fields at once; if it throws, close is not
  // called.
  const form = useForm<FreeLineForm>(known, (values) => close(freeLineFromForm(values)));
  return (
    <FormDialog
      form={form}
      title={finding ? 'Beri harga' : 'Tulis sendiri'}
      submitLabel={finding ? 'Simpan' : 'Tambah'}
      submitId="free-ok"
    >
      {children}
      <div>
        <Typography gutterBottom>Ini jasa atau part?</Typography>
        <ToggleChoice id="free-kind" options={lineKinds} {...form.choice('kind')} />
        {finding && children && form.values.kind === 'PART' && (
          <Alert severity="warning" sx={{ mt: 1 }}>
            Tidak memotong stok. Ada di rak? Pilih dari katalog.
          </Alert>
        )}
      </div>
      <TextField
        label="Keterangan"
        {...form.field('description')}
        slotProps={{ htmlInput: { autoCapitalize: 'sentences', 'data-testid': 'free-desc' } }}
      />
      <DecimalField label="Jumlah" {...form.field('quantity')} />
      <MoneyField label="Harga satuan" {...form.field('unitPrice')} data-testid="free-price" />
    </FormDialog>
  );
}
