import Clear from '@mui/icons-material/Close';
import GridView from '@mui/icons-material/GridView';
import QrCodeScanner from '@mui/icons-material/QrCodeScanner';
import Search from '@mui/icons-material/Search';
import ViewList from '@mui/icons-material/ViewList';
import IconButton from '@mui/material/IconButton';
import InputAdornment from '@mui/material/InputAdornment';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import { MinHeightScroll } from 'kovani_mobile_ui';
import { useState } from 'react';
import type { CatalogVariantRow } from '../../catalog/variant-rows.ts';
import type { VariantUnitEntry } from '../../catalog/variant-units.ts';
import { call } from '../../core/screens/call.ts';
import { ChoiceChip } from '../../core/screens/filters.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import { useRead } from '../../core/screens/use-read.ts';
import type { Cart } from '../cart.ts';
import type { CashierCatalogSearch } from '../cashier-catalog.ts';
import { CenteredNotice } from './centered-notice.tsx';
import { ProductGrid, ProductList } from './product-rows.tsx';

const pageSize = 100;

interface ProductPanelProps {
  cart: Cart;
  onAdd: (row: CatalogVariantRow, unit?: VariantUnitEntry | null) => void;
  onOpenScanner: () => void;
}

/** Where a cashier finds what to sell. */
export function ProductPanel({ cart, onAdd, onOpenScanner }: ProductPanelProps) {
  const [wanted, setWanted] = useState<CashierCatalogSearch>({ search: '', categoryId: null, limit: pageSize });
  const [isGrid, setGrid] = useState(false);
  const catalog = useRead(call.loadCashierCatalog, wanted);
  const { search, categoryId, limit } = wanted;
  const change = (part: Partial<CashierCatalogSearch>) =>
    setWanted((earlier) => ({ ...earlier, limit: pageSize, ...part }));

  const submit = useAction(async () => {
    const found = await call.findVariantByCode(search);
    if (!found) return;
    onAdd(found.row, found.unit);
    // The next scan may already have begun to arrive.
    setWanted((now) => (now.search.startsWith(search) ? { ...now, search: now.search.slice(search.length) } : now));
  });

  const Rows = isGrid ? ProductGrid : ProductList;
  return (
    <MinHeightScroll minHeight={280}>
      <Stack
        component="form"
        direction="row"
        onSubmit={(event) => {
          event.preventDefault();
          void submit.run();
        }}
        sx={{ alignItems: 'center', pl: 2, pr: 0.5, pt: 1.5, pb: 1 }}
      >
        <TextField
          size="small"
          placeholder="Cari nama, SKU, barcode"
          value={search}
          // What is typed next looks for something else.
          onFocus={(event) => event.target.select()}
          onChange={(event) => change({ search: event.target.value })}
          slotProps={{
            htmlInput: {
              'data-testid': 'sale-search',
              'aria-label': 'Cari barang',
              autoComplete: 'off',
              enterKeyHint: 'search',
            },
            input: {
              sx: { pr: 0 },
              startAdornment: (
                <InputAdornment position="start">
                  <Search />
                </InputAdornment>
              ),
              endAdornment: search !== '' && (
                <IconButton aria-label="Hapus" onClick={() => change({ search: '' })}>
                  <Clear />
                </IconButton>
              ),
            },
          }}
        />
        <IconButton size="large" aria-label="Scan barcode / kartu member" onClick={onOpenScanner}>
          <QrCodeScanner />
        </IconButton>
        <IconButton
          size="large"
          aria-label={isGrid ? 'Tampilan daftar' : 'Tampilan kotak'}
          onClick={() => setGrid(!isGrid)}
        >
          {isGrid ? <ViewList /> : <GridView />}
        </IconButton>
      </Stack>
      {catalog && catalog.categories.length > 0 && (
        <Stack
          direction="row"
          sx={{
            gap: 1,
            px: 2,
            height: 48,
            alignItems: 'center',
            flexShrink: 0,
            overflowX: 'auto',
            overflowY: 'hidden',
          }}
        >
          <ChoiceChip label="Semua" selected={categoryId === null} onClick={() => change({ categoryId: null })} />
          {catalog.categories.map(({ id, name }) => (
            <ChoiceChip key={id} label={name} selected={id === categoryId} onClick={() => change({ categoryId: id })} />
          ))}
        </Stack>
      )}
      {catalog?.rows.length === 0 && (
        <CenteredNotice>
          {search !== '' ? `Tidak ada yang cocok dengan "${search}"` : 'Belum ada barang. Tambahkan di menu Produk.'}
        </CenteredNotice>
      )}
      {catalog && catalog.rows.length > 0 && (
        <Rows
          key={`${categoryId} ${search}`}
          rows={catalog.rows}
          cart={cart}
          onAdd={onAdd}
          onEnd={() => {
            if (catalog.rows.length === limit) change({ limit: limit + pageSize });
          }}
        />
      )}
    </MinHeightScroll>
  );
}
