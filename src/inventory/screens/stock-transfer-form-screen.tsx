import Save from '@mui/icons-material/SaveOutlined';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { Screen, SectionHeader, useClose } from 'kovani_mobile_ui';
import { parseQtyMilli } from '../../catalog/quantities.ts';
import { type InventoryVariantRow, variantDisplayName } from '../../catalog/variant-rows.ts';
import { validationError } from '../../core/errors.ts';
import { formatQtyWithUnit } from '../../core/formats.ts';
import { outletLabel } from '../../core/outlets.ts';
import { call } from '../../screen_pieces/call.ts';
import { FormFooter } from '../../screen_pieces/form-screen.tsx';
import { pageWideLists } from '../../screen_pieces/list-row.tsx';
import { ListHead, ListSearch } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { type Form, useForm } from '../../screen_pieces/use-form.ts';
import { useLongSearch } from '../../screen_pieces/use-long-search.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { useUnsavedCheck } from '../../screen_pieces/use-unsaved-check.tsx';
import { QuantityRow } from './quantity-row.tsx';

interface TransferForm {
  toId: string | null;
  note: string;
  /** By variant. */
  quantities: Readonly<Record<string, TypedQuantity>>;
}

interface TypedQuantity {
  /** Of the goods, to find them again. */
  name: string;
  text: string;
}

const emptyForm: TransferForm = { toId: null, note: '', quantities: {} };

/** Writes down what shall go to another outlet, and closes with the id of the draft. */
export function StockTransferFormScreen() {
  const close = useClose<string>();
  const list = useLongSearch({ search: '' });
  const offer = useRead(call.catalog.loadTransferableGoods, list.wanted);
  const form = useForm(
    emptyForm,
    async ({ toId, note, quantities }) => {
      const lines = Object.entries(quantities).flatMap(([variantId, { name, text }]) => {
        if (text.trim() === '') return [];
        const qtyMilli = parseQtyMilli(text);
        if (qtyMilli === null) {
          list.change({ search: name });
          throw validationError('Jumlah tidak valid', `quantities.${variantId}`);
        }
        return qtyMilli > 0 ? [{ variantId, qtyMilli }] : [];
      });
      if (toId === null) throw validationError('Pilih cabang tujuan', 'toId');
      close((await call.inventory.createStockTransfer({ toId, note, lines })).id);
    },
    { savedText: 'Draf transfer dibuat', draft: 'stock-transfer' },
  );
  const chosen = Object.values(form.values.quantities).filter(({ text }) => text.trim() !== '').length;
  useUnsavedCheck(form);
  return (
    <Screen
      title={offer && `Transfer dari ${offer.fromName}`}
      footer={
        <FormFooter
          form={form}
          submitLabel="Simpan draf"
          submitIcon={<Save />}
          submitId="transfer-save-draft"
          // The search hides most of them.
          note={chosen > 0 && <Typography sx={{ textAlign: 'center' }}>{chosen} barang dipilih</Typography>}
        />
      }
    >
      {offer && (
        <Stack ref={form.ref} sx={{ minHeight: '100%', maxWidth: 840, mx: 'auto', pb: 2, ...pageWideLists }}>
          <ListHead>
            <SelectField
              id="transfer-to-outlet"
              label="Ke cabang"
              options={offer.destinations.map((outlet) => ({ id: outlet.id, name: outletLabel(outlet) }))}
              placeholder={offer.destinations.length === 0 ? 'Belum ada cabang lain' : undefined}
              {...form.choice('toId')}
            />
            <TextField
              label="Catatan (opsional)"
              {...form.field('note')}
              slotProps={{ htmlInput: { autoCapitalize: 'sentences' } }}
            />
            <SectionHeader title="Barang" />
          </ListHead>
          <ListSearch
            hint="Cari nama, SKU, atau barcode"
            value={list.wanted.search}
            onChange={(search) => list.change({ search })}
          />
          <LongList
            rows={offer.goods}
            idOf={({ variantId }) => variantId}
            search={list}
            empty={list.wanted.search.trim() ? 'Tidak ada barang yang cocok' : 'Belum ada barang berstok.'}
          >
            {(row) => <GoodsRow row={row} form={form} />}
          </LongList>
        </Stack>
      )}
    </Screen>
  );
}

function GoodsRow({ row, form }: { row: InventoryVariantRow; form: Form<TransferForm> }) {
  const { variantId, onHandMilli, unitCode } = row;
  const { quantities } = form.values;
  const name = variantDisplayName(row);
  return (
    <QuantityRow
      name={name}
      details={`Stok ${formatQtyWithUnit(onHandMilli, unitCode)}`}
      placeholder="0"
      unit={unitCode}
      data-testid={`transfer-qty-${name}`}
      value={quantities[variantId]?.text ?? ''}
      onChange={(event) =>
        form.change({ quantities: { ...quantities, [variantId]: { name, text: event.target.value } } })
      }
      {...form.mark(`quantities.${variantId}`)}
    />
  );
}
