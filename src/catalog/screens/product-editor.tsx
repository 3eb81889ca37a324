import Box from '@mui/material/Box';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import { MaxWidthContainer, Screen, useClose, useStayOpen } from 'kovani_mobile_ui';
import { useState } from 'react';
import { call } from '../../core/screens/call.ts';
import { MoneyField, SwitchRow } from '../../core/screens/fields.tsx';
import { SaveButton } from '../../core/screens/save-button.tsx';
import { SelectField } from '../../core/screens/select-field.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import { useRead } from '../../core/screens/use-read.ts';
import { useUnsavedCheck } from '../../core/screens/use-unsaved-check.tsx';
import type { ProductForm } from '../product-form.ts';
import { GoodsFields } from './product-editor-goods.tsx';
import { PackageContents } from './product-editor-package.tsx';
import { UnitField } from './unit-field.tsx';

interface ProductEditorProps {
  /** Null for a new one. */
  itemId: string | null;
  isPackage: boolean;
}

/** Creates or changes goods or a package, and closes with the item's id once it is saved. */
export function ProductEditor({ itemId, isPackage }: ProductEditorProps) {
  const close = useClose<string>();
  const editor = useRead(call.catalog.loadProductEditor, itemId, isPackage);
  // What nobody touched here stays as the store has it, also when that changes meanwhile.
  const [changes, setChanges] = useState<Partial<ProductForm>>({});
  const change = (part: Partial<ProductForm>) => setChanges((earlier) => ({ ...earlier, ...part }));
  const save = useAction(
    async (form: ProductForm) => close(await call.catalog.saveProductForm(form)),
    'Barang disimpan',
  );
  useStayOpen(save.busy);
  useUnsavedCheck(Object.keys(changes).length > 0 && !save.busy);

  const isNew = itemId === null;
  const title = isPackage ? (isNew ? 'Paket barang baru' : 'Ubah paket') : isNew ? 'Barang baru' : 'Ubah barang';
  if (!editor) return <Screen title={title} />;

  const { units, categories, showsCost } = editor;
  const form = { ...editor.form, ...changes };
  return (
    <Screen
      title={title}
      footer={
        <MaxWidthContainer>
          <SaveButton fullWidth size="large" busy={save.busy} onClick={() => save.run(form)}>
            Simpan
          </SaveButton>
        </MaxWidthContainer>
      }
    >
      <MaxWidthContainer>
        <Stack sx={{ gap: 2 }}>
          <TextField
            label={isPackage ? 'Nama paket' : 'Nama barang'}
            placeholder={isPackage ? 'mis. Paket Hemat' : undefined}
            value={form.name}
            onChange={(event) => change({ name: event.target.value })}
            // The text field's own `autoFocus` would come back here each time the goods picker closes.
            slotProps={{ htmlInput: { autoFocus: isNew, autoCapitalize: 'sentences' } }}
          />
          <Box sx={{ display: 'flex', flexWrap: 'wrap', columnGap: 1, rowGap: 2 }}>
            <TextField
              label="SKU (opsional)"
              value={form.sku}
              onChange={(event) => change({ sku: event.target.value })}
              sx={{ flex: '5 1 9rem' }}
            />
            <TextField
              label="Barcode (opsional)"
              value={form.barcode}
              onChange={(event) => change({ barcode: event.target.value })}
              slotProps={{ htmlInput: { inputMode: 'numeric' } }}
              sx={{ flex: '6 1 10rem' }}
            />
          </Box>
          <SelectField
            label="Kategori"
            value={form.categoryId}
            options={[{ id: null, name: 'Tanpa kategori' }, ...categories]}
            onChange={(categoryId) => change({ categoryId })}
          />
          <UnitField units={units} value={form.unitId} onChange={(unitId) => change({ unitId })} />
          <MoneyField
            label={isPackage ? 'Harga jual paket' : 'Harga jual'}
            value={form.sellPrice}
            onChange={(event) => change({ sellPrice: event.target.value })}
          />
          {isPackage ? (
            <PackageContents form={form} showsCost={showsCost} change={change} />
          ) : (
            <GoodsFields form={form} showsCost={showsCost} units={units} change={change} />
          )}
          <Stack>
            <SwitchRow label="Kena pajak" checked={form.taxable} onChange={(taxable) => change({ taxable })} />
            {!isNew && (
              <SwitchRow
                label="Sembunyikan (tidak dijual lagi)"
                checked={form.archived}
                onChange={(archived) => change({ archived })}
              />
            )}
          </Stack>
        </Stack>
      </MaxWidthContainer>
    </Screen>
  );
}
