import FormControlLabel from '@mui/material/FormControlLabel';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Radio from '@mui/material/Radio';
import RadioGroup from '@mui/material/RadioGroup';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose } from 'kovani_mobile_ui';
import { useState } from 'react';
import type { CountableGoods } from '../../catalog/stocked-goods.ts';
import { variantDisplayName } from '../../catalog/variant-rows.ts';
import { formatQtyWithUnit } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { RowList, TickMark } from '../../screen_pieces/list-row.tsx';
import { SearchField } from '../../screen_pieces/search-field.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { OpnameStart } from '../start-opname.ts';

const scopes: Readonly<Record<OpnameStart['scope'], string>> = {
  ALL: 'Semua barang',
  CATEGORY: 'Per kategori',
  SELECTED: 'Pilih barang',
};

const everything: OpnameStart = { scope: 'ALL', categoryId: null, variantIds: [], note: '' };

/** Asks what shall be counted, and closes with the id of the count. */
export function StartStockOpnameDialog() {
  const close = useClose<string>();
  const [search, setSearch] = useState('');
  const { categories, goods } = useRead(call.catalog.loadCountableGoods, { search, limit: 100 }) ?? {};
  const form = useForm(everything, async (start) => close((await call.inventory.createStockOpname(start)).id));
  const { scope, variantIds } = form.values;
  return (
    <FormDialog form={form} title="Mulai stok opname" submitLabel="Mulai">
      <Typography>
        Jumlah di sistem dicatat sekarang. Penjualan selama menghitung tetap aman: yang dibukukan hanya selisih
        hitungan.
      </Typography>
      <RadioGroup value={scope} onChange={(_, chosen) => form.change({ scope: chosen as OpnameStart['scope'] })}>
        {Object.entries(scopes).map(([value, label]) => (
          <FormControlLabel
            key={value}
            value={value}
            label={label}
            control={<Radio />}
            disabled={value === 'CATEGORY' && !categories?.length}
            sx={{ minHeight: 48 }}
          />
        ))}
      </RadioGroup>
      {scope === 'CATEGORY' && (
        <SelectField label="Kategori" options={categories ?? []} {...form.choice('categoryId')} />
      )}
      {scope === 'SELECTED' && (
        <section>
          <SearchField hint="Cari barang" value={search} onChange={setSearch} />
          <GoodsChoice goods={goods} chosen={variantIds} onChange={(ids) => form.change({ variantIds: ids })} />
          <Typography variant="body2">{variantIds.length} barang dipilih</Typography>
        </section>
      )}
      <TextField
        label="Catatan (opsional)"
        placeholder="mis. opname akhir bulan"
        {...form.field('note')}
        slotProps={{ htmlInput: { autoCapitalize: 'sentences' } }}
      />
    </FormDialog>
  );
}

interface GoodsChoiceProps {
  goods: CountableGoods['goods'] | undefined;
  chosen: readonly string[];
  onChange: (variantIds: readonly string[]) => void;
}

function GoodsChoice({ goods, chosen, onChange }: GoodsChoiceProps) {
  if (goods?.length === 0) return <Typography sx={{ py: 2 }}>Tidak ada barang yang cocok</Typography>;
  return (
    <RowList disablePadding={false} sx={{ maxHeight: '45dvh', overflowY: 'auto' }}>
      {goods?.map((row) => {
        const isChosen = chosen.includes(row.variantId);
        const others = chosen.filter((id) => id !== row.variantId);
        return (
          <ListItemButton
            key={row.variantId}
            role="checkbox"
            aria-checked={isChosen}
            disableGutters
            onClick={() => onChange(isChosen ? others : [...chosen, row.variantId])}
          >
            <ListItemIcon>
              <TickMark ticked={isChosen} />
            </ListItemIcon>
            <ListItemText
              primary={variantDisplayName(row)}
              secondary={`Stok ${formatQtyWithUnit(row.onHandMilli, row.unitCode)}`}
            />
          </ListItemButton>
        );
      })}
    </RowList>
  );
}
