/*
 * Asks for the name, unit and prices of a new part, creates it and closes with the created row, so
 * that whoever opened the dialog can use it at once. Prices stay text while they are typed and
 * become amounts only on submitting.
 */
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import type { CatalogVariantRow } from '../../catalog/variant-rows.ts';
import { costsRight } from '../../core/config/roles.ts';
import { amountFromField } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { MoneyField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { ToggleChoice } from '../../screen_pieces/toggle-choice.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';

/**
 * The keys are the unit codes sent on saving, the values what the user reads.
 */
const units = { pcs: 'Pcs', l: 'Liter' };

interface NewPartForm {
  name: string;
  unitCode: keyof typeof units;
  sellPrice: string;
  costPrice: string;
}

/** Adds a part to the catalogue while somebody looks for it; closes with it. */
export function NewPartDialog({ name }: { name: string }) {
  const close = useClose<CatalogVariantRow>();
  // Without this right the purchase price is not shown, and it is submitted with its starting
  // value.
  const showsCost = useMay(costsRight);
  // Closing waits for the part to be created; if that fails, close is not reached.
  const form = useForm<NewPartForm>({ name, unitCode: 'pcs', sellPrice: '', costPrice: '' }, async (part) =>
    close(
      await call.workshop.createPartFromOrder({
        name: part.name,
        unitCode: part.unitCode,
        sellPrice: amountFromField(part.sellPrice),
        costPrice: amountFromField(part.costPrice),
      }),
    ),
  );
  // The focus goes to the first thing still to be filled in: the name when none was passed in,
  // otherwise the selling price. It follows the name passed in, not the one being typed.
  return (
    <FormDialog form={form} title="Part baru" submitLabel="Simpan" submitId="new-part-save">
      <TextField
        label="Nama part"
        autoFocus={name === ''}
        {...form.field('name')}
        slotProps={{
          htmlInput: { autoCapitalize: 'sentences', 'data-testid': 'new-part-name', 'data-takes-codes': false },
        }}
      />
      <div>
        <Typography gutterBottom>Dijual per</Typography>
        <ToggleChoice id="new-part-unit" options={units} {...form.choice('unitCode')} />
      </div>
      <MoneyField
        label="Harga jual"
        autoFocus={name !== ''}
        {...form.field('sellPrice')}
        data-testid="new-part-price"
      />
      {showsCost && <MoneyField label="Harga beli (opsional)" {...form.field('costPrice')} />}
    </FormDialog>
  );
}
