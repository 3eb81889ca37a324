import Box from '@mui/material/Box';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import { Screen, useClose } from 'kovani_mobile_ui';
import { useEffect, useEffectEvent } from 'react';
import { call } from '../../screen_pieces/call.ts';
import { codeInput, MoneyField, SwitchRow } from '../../screen_pieces/fields.tsx';
import { FormScreen } from '../../screen_pieces/form-screen.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { ProductEditor as ProductEditorData } from '../product-editor.ts';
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
  const editor = useRead(call.catalog.loadProductEditor, itemId, isPackage);
  const isNew = itemId === null;
  const title = isPackage ? (isNew ? 'Paket barang baru' : 'Ubah paket') : isNew ? 'Barang baru' : 'Ubah barang';
  return editor ? <ProductFields title={title} editor={editor} /> : <Screen title={title} />;
}

function ProductFields({ title, editor }: { title: string; editor: ProductEditorData }) {
  const close = useClose<string>();
  const form = useForm(editor.form, async (product) => close(await call.catalog.saveProductForm(product)), {
    savedText: 'Barang disimpan',
    draft: `product ${editor.form.itemId ?? (editor.form.isPackage ? 'package' : 'goods')}`,
  });
  // Somebody has moved these goods since their cost was typed.
  const isCostOutdated = editor.form.costFollowsStock && form.values.costPrice !== editor.form.costPrice;
  const forgetCost = useEffectEvent(() => form.forget(['costPrice']));
  useEffect(() => {
    if (isCostOutdated) forgetCost();
  }, [isCostOutdated]);
  const { units, categories, showsCost } = editor;
  const { isPackage, itemId } = form.values;
  const isNew = itemId === null;
  return (
    <FormScreen title={title} form={form}>
      <TextField
        label={isPackage ? 'Nama paket' : 'Nama barang'}
        placeholder={isPackage ? 'mis. Paket Hemat' : undefined}
        {...form.field('name')}
        // The text field's own `autoFocus` would come back here each time the goods picker closes.
        slotProps={{ htmlInput: { autoFocus: isNew, autoCapitalize: 'sentences' } }}
      />
      <Box sx={{ display: 'flex', flexWrap: 'wrap', columnGap: 1, rowGap: 2 }}>
        <TextField label="SKU (opsional)" {...form.field('sku')} sx={{ flex: '5 1 9rem' }} />
        <TextField
          label="Barcode (opsional)"
          {...form.field('barcode')}
          slotProps={{ htmlInput: codeInput }}
          sx={{ flex: '6 1 10rem' }}
        />
      </Box>
      <SelectField
        label="Kategori"
        options={[{ id: null, name: 'Tanpa kategori' }, ...categories]}
        {...form.choice('categoryId')}
      />
      <UnitField units={units} {...form.choice('unitId')} />
      <MoneyField label={isPackage ? 'Harga jual paket' : 'Harga jual'} {...form.field('sellPrice')} />
      {isPackage ? <PackageContents form={form} showsCost={showsCost} /> : <GoodsFields form={form} editor={editor} />}
      <Stack>
        <SwitchRow label="Kena pajak" {...form.toggle('taxable')} />
        {!isNew && <SwitchRow label="Sembunyikan (tidak dijual lagi)" {...form.toggle('archived')} />}
      </Stack>
    </FormScreen>
  );
}
