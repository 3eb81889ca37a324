import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import { useState } from 'react';
import { formatQtyMilli } from '../../core/formats.ts';
import { call } from '../../core/screens/call.ts';
import { DecimalField, MoneyField } from '../../core/screens/fields.tsx';
import { FormDialog } from '../../core/screens/form-dialog.tsx';
import { ToggleChoice } from '../../core/screens/toggle-choice.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import { adjustmentFromForm, type StockAdjustmentForm } from '../stock-adjustment-form.ts';
import { type InventoryVariantRow, variantDisplayName } from '../variant-rows.ts';

const titles: Record<StockAdjustmentForm['kind'], string> = {
  in: 'Stok masuk',
  damage: 'Barang rusak / hilang',
  adjust: 'Koreksi stok',
};

interface StockAdjustmentDialogProps {
  variant: InventoryVariantRow;
  kind: StockAdjustmentForm['kind'];
}

/** Adds, corrects or writes off stock by hand. */
export function StockAdjustmentDialog({ variant, kind }: StockAdjustmentDialogProps) {
  const close = useClose();
  const [form, setForm] = useState<StockAdjustmentForm>({
    variantId: variant.variant_id,
    kind,
    reduces: false,
    quantity: '',
    unitCost: '',
    reason: kind === 'in' ? 'Stok masuk' : '',
  });
  const change = (part: Partial<StockAdjustmentForm>) => setForm({ ...form, ...part });
  const save = useAction(async () => {
    await call.catalog.postStockAdjustment(adjustmentFromForm(form));
    close();
  }, 'Stok disimpan');

  return (
    <FormDialog title={titles[kind]} submitLabel="Simpan" busy={save.busy} onSubmit={save.run}>
      <Typography>
        {variantDisplayName(variant)} · stok {formatQtyMilli(variant.on_hand_milli)} {variant.unit_code}
      </Typography>
      {kind === 'adjust' && (
        <ToggleChoice
          options={{ more: 'Tambah', less: 'Kurangi' }}
          value={form.reduces ? 'less' : 'more'}
          onChange={(way) => change({ reduces: way === 'less' })}
        />
      )}
      <DecimalField
        label={`Jumlah (${variant.unit_code ?? 'pcs'})`}
        autoFocus
        value={form.quantity}
        onChange={(event) => change({ quantity: event.target.value })}
      />
      {kind === 'in' && variant.avg_cost !== null && (
        <MoneyField
          label="Harga modal per satuan (opsional)"
          helperText="Diisi → harga modal rata-rata diperbarui"
          value={form.unitCost}
          onChange={(event) => change({ unitCost: event.target.value })}
        />
      )}
      <TextField
        label="Alasan / catatan"
        value={form.reason}
        onChange={(event) => change({ reason: event.target.value })}
      />
    </FormDialog>
  );
}
