import TextField from '@mui/material/TextField';
import { useClose } from 'kovani_mobile_ui';
import type { CatalogVariantRow } from '../../catalog/variant-rows.ts';
import { amountFromField } from '../../core/formats.ts';
import { call } from '../../core/screens/call.ts';
import { MoneyField } from '../../core/screens/fields.tsx';
import { FormDialog } from '../../core/screens/form-dialog.tsx';
import { useMay } from '../../core/screens/session.tsx';
import { useForm } from '../../core/screens/use-form.ts';

/** Adds a part to the catalogue while somebody looks for it; closes with it. */
export function NewPartDialog({ name }: { name: string }) {
  const close = useClose<CatalogVariantRow>();
  const showsCost = useMay('purchasing.view');
  const form = useForm({ name, sellPrice: '', costPrice: '' }, async (part) =>
    close(
      await call.workshop.createPartFromOrder({
        name: part.name,
        sellPrice: amountFromField(part.sellPrice),
        costPrice: amountFromField(part.costPrice),
      }),
    ),
  );
  return (
    <FormDialog form={form} title="Part baru" submitLabel="Simpan" submitId="new-part-save">
      <TextField
        label="Nama part"
        autoFocus={name === ''}
        {...form.field('name')}
        slotProps={{ htmlInput: { autoCapitalize: 'sentences', 'data-testid': 'new-part-name' } }}
      />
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
