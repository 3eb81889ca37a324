/*
 * Lets a cashier search, filter and scan goods and shows them as a list or a grid. One search
 * state feeds the field, the category chips, the reading of the catalog and the rows. A tap on a
 * row adds it straight away, whereas Enter treats the text as a code first and falls back to the
 * list only when no goods have that code. Scanned text is removed from the field once it is dealt
 * with, which leaves room for the next scan.
 */
import GridView from '@mui/icons-material/GridView';
import QrCodeScanner from '@mui/icons-material/QrCodeScanner';
import ViewList from '@mui/icons-material/ViewList';
import Box from '@mui/material/Box';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import { CenteredNotice, largeLetters, MinHeightScroll } from 'kovani_mobile_ui';
import { useState } from 'react';
import { call } from '../../screen_pieces/call.ts';
import { ChoiceChip } from '../../screen_pieces/filters.tsx';
import { pageWideLists } from '../../screen_pieces/list-row.tsx';
import { useCodeAnswer } from '../../screen_pieces/scanner-keys.tsx';
import { SearchField } from '../../screen_pieces/search-field.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useLongSearch } from '../../screen_pieces/use-long-search.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { Cart } from '../cart.ts';
import type { CashierCatalogSearch } from '../cashier-catalog.ts';
import { ProductGrid, ProductList } from './product-rows.tsx';
import type { AddGoods } from './use-add-goods.tsx';

interface ProductPanelProps {
  cart: Cart;
  /**
   * Rows call it without a unit; a code passes the unit that it was found with.
   */
  onAdd: AddGoods;
  /** Gives what to say about a code that no goods have. */
  onCode: (code: string) => Promise<string>;
  onOpenScanner: () => void;
}

/** Where a cashier finds what to sell. */
export function ProductPanel({ cart, onAdd, onCode, onOpenScanner }: ProductPanelProps) {
  // `wanted` is the search in force and `change` merges a part into it. The whole object also goes
  // to the rows, which hand it to their long list.
  const list = useLongSearch<Omit<CashierCatalogSearch, 'limit'>>({
    search: '',
    categoryId: null,
  });
  const [isGrid, setGrid] = useState(false);
  const answer = useCodeAnswer();
  const { wanted, change } = list;
  // There is no catalog before the first reading, so chips, notice and rows each check for it
  // below.
  const catalog = useRead(call.pos.loadCashierCatalog, wanted);
  const { search, categoryId } = wanted;

  // The next scan may already have begun to arrive.
  const takeOut = (code: string) =>
    change((now) => (now.search.startsWith(code) ? { search: now.search.slice(code.length) } : {}));
  // The order matters: an exact code, then a name that matches, then a code of something else. A
  // code asked for last can't be mistaken for goods that the list already shows.
  const submit = useAction(() =>
    answer(async () => {
      const found = await call.catalog.findVariantByCode(search);
      if (found) {
        // Taken out before `onAdd`, which may wait for an answer in a sheet or dialog. If "8991"
        // was searched and the field now holds "899112", "12" stays; if the text no longer starts
        // with the code, it is left alone.
        takeOut(search);
        return onAdd(found.row, found.unit);
      }
      // To a part of a name the list is the answer.
      const matches = await call.pos.loadCashierCatalog({ ...wanted, categoryId: null });
      // The category was dropped for this reading, so a name from another category isn't taken for
      // an unknown code. Blank text asks for nothing either.
      if (matches.rows.length > 0 || search.trim() === '') return null;
      // If this fails, the next line isn't reached and the code stays in the field, where it can
      // be read and corrected.
      const said = await onCode(search);
      takeOut(search);
      return said;
    }),
  );

  // Both take the same props, so the choice changes nothing but the looks.
  const Rows = isGrid ? ProductGrid : ProductList;
  return (
    <MinHeightScroll minHeight={280}>
      <Stack
        component="form"
        direction="row"
        onSubmit={(event) => {
          // Without this the browser would send the form itself and load the page anew.
          event.preventDefault();
          void submit.run();
        }}
        sx={{ flexWrap: 'wrap', alignItems: 'center', pl: 2, pr: 0.5, pt: 1.5, pb: 1, [largeLetters]: { pr: 2 } }}
      >
        <Box sx={{ flex: '1 1 10rem' }}>
          <SearchField
            id="sale-search"
            hint="Cari nama, SKU, barcode"
            value={search}
            onChange={(text) => change({ search: text })}
          />
        </Box>
        <IconButton aria-label="Scan barcode / kartu member" onClick={onOpenScanner}>
          <QrCodeScanner />
        </IconButton>
        <IconButton aria-label={isGrid ? 'Tampilan daftar' : 'Tampilan kotak'} onClick={() => setGrid(!isGrid)}>
          {isGrid ? <ViewList /> : <GridView />}
        </IconButton>
      </Stack>
      {catalog && catalog.categories.length > 0 && (
        <Stack
          direction="row"
          sx={{
            gap: 1,
            px: 2,
            py: 0.5,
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
          {search !== ''
            ? `Tidak ada yang cocok dengan "${search}"`
            : 'Belum ada barang. Tambahkan di menu Sparepart & stok.'}
        </CenteredNotice>
      )}
      {catalog && catalog.rows.length > 0 && (
        <Box sx={{ flexGrow: 1, minHeight: 0, overflowY: 'auto', ...pageWideLists }}>
          <Rows rows={catalog.rows} cart={cart} onAdd={onAdd} search={list} />
        </Box>
      )}
    </MinHeightScroll>
  );
}
