import Add from '@mui/icons-material/Add';
import Delete from '@mui/icons-material/DeleteOutlined';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { DecimalField } from '../../screen_pieces/fields.tsx';
import { CardList } from '../../screen_pieces/list-row.tsx';
import type { Form } from '../../screen_pieces/use-form.ts';
import type { FoundCode } from '../catalog-search.ts';
import type { ProductForm, ProductFormComponent } from '../product-form.ts';
import { variantLabelOfRow } from '../variant-rows.ts';
import { GoodsPicker } from './goods-picker.tsx';

interface PackageContentsProps {
  form: Form<ProductForm>;
  showsCost: boolean;
}

/** The goods that one package holds. */
export function PackageContents({ form, showsCost }: PackageContentsProps) {
  const { components } = form.values;
  const { error, helperText } = form.mark('components', 'Belum ada isi. Pilih barang yang masuk ke paket ini.');
  const { push } = useNavigator();
  const add = async () => {
    const picked = await push<FoundCode>(<GoodsPicker />);
    if (!picked) return;
    const { variantId, unitCode } = picked.row;
    if (components.some(({ componentVariantId }) => componentVariantId === variantId)) return;
    const added: ProductFormComponent = {
      componentVariantId: variantId,
      label: variantLabelOfRow(picked.row),
      unitCode: unitCode,
      qty: '1',
    };
    form.change({ components: [...components, added] });
  };
  return (
    <section>
      <SectionHeader
        title="Isi paket"
        trailing={
          <Button startIcon={<Add />} sx={{ flexShrink: 0 }} onClick={add}>
            Tambah isi
          </Button>
        }
      />
      {components.length === 0 && (
        <Typography tabIndex={-1} aria-invalid={error} color={error ? 'error' : 'textSecondary'}>
          {helperText}
        </Typography>
      )}
      <CardList gap={1.5}>
        {components.map((component, index) => (
          <ComponentRow
            key={component.componentVariantId}
            component={component}
            mark={form.mark(`components.${index}.qty`)}
            onChange={(qty) => form.change({ components: components.with(index, { ...component, qty }) })}
            onRemove={() => form.change({ components: components.toSpliced(index, 1) })}
          />
        ))}
      </CardList>
      {showsCost && (
        <Typography variant="body2" color="textSecondary" sx={{ mt: 1.5 }}>
          Harga modal paket dihitung dari harga modal isinya.
        </Typography>
      )}
    </section>
  );
}

interface ComponentRowProps {
  component: ProductFormComponent;
  mark: ReturnType<Form<ProductForm>['mark']>;
  onChange: (qty: string) => void;
  onRemove: () => void;
}

function ComponentRow({ component: { label, unitCode, qty }, mark, onChange, onRemove }: ComponentRowProps) {
  return (
    <Stack direction="row" sx={{ gap: 1, alignItems: 'center' }}>
      <Box sx={{ flexGrow: 1, minWidth: 0, overflowWrap: 'anywhere' }}>
        <Typography>{label}</Typography>
        <Typography variant="caption" color="error">
          {mark.helperText}
        </Typography>
      </Box>
      <DecimalField
        label="Jumlah"
        unit={unitCode}
        value={qty}
        onChange={(event) => onChange(event.target.value)}
        error={mark.error}
        sx={{ width: 110, flexShrink: 0 }}
      />
      <IconButton edge="end" aria-label="Hapus isi" onClick={onRemove}>
        <Delete />
      </IconButton>
    </Stack>
  );
}
