import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import { formatQtyWithUnit } from '../../core/formats.ts';
import { inWorkText } from '../../inventory/screens/opname-edits.ts';
import { call } from '../../screen_pieces/call.ts';
import { DecimalField, MoneyField } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { ToggleChoice } from '../../screen_pieces/toggle-choice.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { adjustmentFromForm, type StockAdjustmentForm, typedChangeMilli } from '../stock-adjustment-form.ts';
import type { StockCard } from '../stock-card.ts';
import { variantDisplayName } from '../variant-rows.ts';

const titles: Record<StockAdjustmentForm['kind'], string> = {
  in: 'Stok masuk',
  damage: 'Barang rusak / hilang',
  adjust: 'Koreksi stok',
};

interface StockAdjustmentDialogProps {
  card: StockCard;
  kind: StockAdjustmentForm['kind'];
}

/** Adds, corrects or writes off stock by hand. */
export function StockAdjustmentDialog({ card, kind }: StockAdjustmentDialogProps) {
  const { variant, shelfMilli, inWorkMilli } = card;
  const close = useClose();
  const form = useForm<StockAdjustmentForm>(
    {
      variantId: variant.variantId,
      kind,
      reduces: false,
      quantity: '',
      unitCost: '',
      reason: kind === 'in' ? 'Stok masuk' : '',
    },
    async (values) => {
      await call.catalog.postStockAdjustment(adjustmentFromForm(values));
      close();
    },
    { savedText: 'Stok disimpan' },
  );

  const { onHandMilli, unitCode } = variant;
  const changeMilli = typedChangeMilli(form.values);
  // People compare it with what they have counted.
  const isCorrection = kind === 'adjust';
  const stockText = isCorrection
    ? `di rak ${formatQtyWithUnit(shelfMilli, unitCode)}`
    : `stok ${formatQtyWithUnit(onHandMilli, unitCode)}`;
  const outcome =
    isCorrection && changeMilli !== null ? `Jadi ${formatQtyWithUnit(shelfMilli + changeMilli, unitCode)}` : null;

  return (
    <FormDialog form={form} title={titles[kind]} submitLabel="Simpan">
      <Typography>
        {variantDisplayName(variant)} · {stockText}
      </Typography>
      {isCorrection && inWorkMilli > 0 && <Typography variant="body2">{inWorkText(inWorkMilli)}</Typography>}
      {isCorrection && (
        <ToggleChoice
          options={{ more: 'Tambah', less: 'Kurangi' }}
          value={form.values.reduces ? 'less' : 'more'}
          onChange={(way) => form.change({ reduces: way === 'less' })}
        />
      )}
      <DecimalField label={`Jumlah (${unitCode ?? 'pcs'})`} autoFocus {...form.field('quantity')} />
      {outcome && (
        <Typography variant="h6" component="p" role="status">
          {outcome}
        </Typography>
      )}
      {kind === 'in' && variant.avgCost !== null && (
        <MoneyField
          label="Harga modal per satuan (opsional)"
          {...form.field('unitCost', 'Diisi → harga modal rata-rata diperbarui')}
        />
      )}
      <TextField label="Alasan / catatan" {...form.field('reason')} />
    </FormDialog>
  );
}
