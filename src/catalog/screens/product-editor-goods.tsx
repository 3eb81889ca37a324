import Add from '@mui/icons-material/Add';
import Delete from '@mui/icons-material/DeleteOutlined';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { SectionHeader } from 'kovani_mobile_ui';
import { inWorkText } from '../../inventory/screens/opname-edits.ts';
import { codeInput, DecimalField, MoneyField } from '../../screen_pieces/fields.tsx';
import { CardList } from '../../screen_pieces/list-row.tsx';
import type { Form } from '../../screen_pieces/use-form.ts';
import type { ProductEditor, UnitChoice } from '../product-editor.ts';
import type { ProductForm, ProductFormUnit } from '../product-form.ts';
import { UnitField } from './unit-field.tsx';

interface GoodsFieldsProps {
  form: Form<ProductForm>;
  editor: ProductEditor;
}

/** What only goods have: a cost, a stock, and other units to sell and buy them in. */
export function GoodsFields({ form, editor }: GoodsFieldsProps) {
  const { costFollowsStock } = editor.form;
  const inWork = editor.inWorkMilli > 0 ? `. ${inWorkText(editor.inWorkMilli)}` : '';
  return (
    <>
      {editor.showsCost && (
        <MoneyField
          label="Harga modal"
          disabled={costFollowsStock}
          {...form.field(
            'costPrice',
            costFollowsStock ? 'Mengikuti rata-rata stok masuk' : 'Dipakai untuk laba & nilai stok',
          )}
        />
      )}
      <DecimalField label="Stok minimum (pengingat)" {...form.field('minStock', 'kosong = tidak diingatkan')} />
      {!form.values.hasStockHistory && (
        <DecimalField
          label="Stok awal"
          {...form.field(
            'initialStock',
            `jumlah barang yang ada sekarang, tanpa yang akan dicatat di Terima barang${inWork}`,
          )}
        />
      )}
      <OtherUnits form={form} units={editor.units} />
    </>
  );
}

const emptyUnit: ProductFormUnit = { id: null, unitId: null, factor: '', price: '', barcode: '' };

function OtherUnits({ form, units }: Pick<GoodsFieldsProps, 'form'> & Pick<ProductEditor, 'units'>) {
  const { unitId: baseId, units: chosen } = form.values;
  const baseCode = units.find(({ id }) => id === baseId)?.code ?? 'pcs';
  return (
    <section>
      <SectionHeader
        title="Satuan lain (opsional)"
        trailing={
          <Button
            startIcon={<Add />}
            sx={{ flexShrink: 0 }}
            onClick={() => form.change({ units: [...chosen, emptyUnit] })}
          >
            Tambah satuan
          </Button>
        }
      />
      {chosen.length === 0 && (
        <Typography color="textSecondary">
          Mis. jual per karton isi 12 {baseCode}. Stok tetap dihitung dalam {baseCode}.
        </Typography>
      )}
      <CardList gap={2}>
        {chosen.map((unit, index) => (
          <OtherUnitCard
            // biome-ignore lint/suspicious/noArrayIndexKey: a unit that isn't saved yet is its place
            key={index}
            unit={unit}
            count={chosen.length}
            baseCode={baseCode}
            units={units.filter(({ id }) => id !== baseId)}
            mark={(name, hint) => form.mark(`units.${index}.${name}`, hint)}
            onChange={(part) => form.change({ units: chosen.with(index, { ...unit, ...part }) })}
            onRemove={() => form.change({ units: chosen.toSpliced(index, 1) })}
          />
        ))}
      </CardList>
    </section>
  );
}

interface OtherUnitCardProps {
  unit: ProductFormUnit;
  /** How many there are. */
  count: number;
  baseCode: string;
  units: readonly UnitChoice[];
  mark: Form<ProductForm>['mark'];
  onChange: (part: Partial<ProductFormUnit>) => void;
  onRemove: () => void;
}

function OtherUnitCard({ unit, count, baseCode, units, mark, onChange, onRemove }: OtherUnitCardProps) {
  return (
    <Card>
      <Stack sx={{ gap: 2, p: 2 }}>
        <Stack direction="row" sx={{ gap: 1, alignItems: 'center' }}>
          <UnitField
            units={units}
            value={unit.unitId}
            onChange={(unitId) => onChange({ unitId })}
            {...mark('unitId')}
          />
          <IconButton key={count} aria-label="Hapus satuan" onClick={onRemove}>
            <Delete />
          </IconButton>
        </Stack>
        <DecimalField
          label="Isi per satuan"
          unit={baseCode}
          value={unit.factor}
          onChange={(event) => onChange({ factor: event.target.value })}
          {...mark('factor')}
        />
        <MoneyField
          label="Harga (kosong = otomatis)"
          value={unit.price}
          onChange={(event) => onChange({ price: event.target.value })}
          {...mark('price')}
        />
        <TextField
          label="Barcode satuan ini (opsional)"
          value={unit.barcode}
          onChange={(event) => onChange({ barcode: event.target.value })}
          {...mark('barcode')}
          slotProps={{ htmlInput: codeInput }}
        />
      </Stack>
    </Card>
  );
}
