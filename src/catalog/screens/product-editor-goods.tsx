import Add from '@mui/icons-material/Add';
import Delete from '@mui/icons-material/DeleteOutlined';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { SectionHeader } from 'kovani_mobile_ui';
import { DecimalField, MoneyField } from '../../core/screens/fields.tsx';
import type { UnitChoice } from '../product-editor.ts';
import type { ProductForm, ProductFormUnit } from '../product-form.ts';
import { UnitField } from './unit-field.tsx';

interface GoodsFieldsProps {
  form: ProductForm;
  showsCost: boolean;
  units: readonly UnitChoice[];
  change: (part: Partial<ProductForm>) => void;
}

/** What only goods have: a cost, a stock, and other units to sell and buy them in. */
export function GoodsFields({ form, showsCost, units, change }: GoodsFieldsProps) {
  const { hasStockHistory } = form;
  return (
    <>
      {showsCost && (
        <MoneyField
          label="Harga modal"
          disabled={hasStockHistory}
          helperText={hasStockHistory ? 'Mengikuti rata-rata stok masuk' : 'Dipakai untuk laba & nilai stok'}
          value={form.costPrice}
          onChange={(event) => change({ costPrice: event.target.value })}
        />
      )}
      <DecimalField
        label="Stok minimum (pengingat)"
        helperText="kosong = tidak diingatkan"
        value={form.minStock}
        onChange={(event) => change({ minStock: event.target.value })}
      />
      {!hasStockHistory && (
        <DecimalField
          label="Stok awal"
          helperText="jumlah barang yang ada sekarang"
          value={form.initialStock}
          onChange={(event) => change({ initialStock: event.target.value })}
        />
      )}
      <OtherUnits form={form} units={units} change={change} />
    </>
  );
}

const emptyUnit: ProductFormUnit = { id: null, unitId: null, factor: '', price: '', barcode: '' };

function OtherUnits({ form, units, change }: Omit<GoodsFieldsProps, 'showsCost'>) {
  const baseCode = units.find(({ id }) => id === form.unitId)?.code ?? 'pcs';
  const otherUnits = units.filter(({ id }) => id !== form.unitId);
  return (
    <section>
      <SectionHeader
        title="Satuan lain (opsional)"
        trailing={
          <Button
            startIcon={<Add />}
            sx={{ flexShrink: 0 }}
            onClick={() => change({ units: [...form.units, emptyUnit] })}
          >
            Tambah satuan
          </Button>
        }
      />
      {form.units.length === 0 && (
        <Typography color="textSecondary">
          Mis. jual per karton isi 12 {baseCode}. Stok tetap dihitung dalam {baseCode}.
        </Typography>
      )}
      <Stack sx={{ gap: 2 }}>
        {form.units.map((unit, index) => (
          <OtherUnitCard
            // biome-ignore lint/suspicious/noArrayIndexKey: a unit that isn't saved yet is its place
            key={index}
            unit={unit}
            baseCode={baseCode}
            units={otherUnits}
            onChange={(part) => change({ units: form.units.with(index, { ...unit, ...part }) })}
            onRemove={() => change({ units: form.units.toSpliced(index, 1) })}
          />
        ))}
      </Stack>
    </section>
  );
}

interface OtherUnitCardProps {
  unit: ProductFormUnit;
  baseCode: string;
  units: readonly UnitChoice[];
  onChange: (part: Partial<ProductFormUnit>) => void;
  onRemove: () => void;
}

function OtherUnitCard({ unit, baseCode, units, onChange, onRemove }: OtherUnitCardProps) {
  return (
    <Card variant="outlined">
      <Stack sx={{ gap: 2, p: 2 }}>
        <Stack direction="row" sx={{ gap: 1, alignItems: 'center' }}>
          <UnitField units={units} value={unit.unitId} onChange={(unitId) => onChange({ unitId })} />
          <IconButton aria-label="Hapus satuan" onClick={onRemove}>
            <Delete />
          </IconButton>
        </Stack>
        <DecimalField
          label="Isi per satuan"
          unit={baseCode}
          value={unit.factor}
          onChange={(event) => onChange({ factor: event.target.value })}
        />
        <MoneyField
          label="Harga (kosong = otomatis)"
          value={unit.price}
          onChange={(event) => onChange({ price: event.target.value })}
        />
        <TextField
          label="Barcode satuan ini (opsional)"
          value={unit.barcode}
          onChange={(event) => onChange({ barcode: event.target.value })}
          slotProps={{ htmlInput: { inputMode: 'numeric' } }}
        />
      </Stack>
    </Card>
  );
}
