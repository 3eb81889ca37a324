import Box from '@mui/material/Box';
import Stack from '@mui/material/Stack';
import { CenteredNotice, Screen, useClose } from 'kovani_mobile_ui';
import { call } from '../../core/screens/call.ts';
import { LongList } from '../../core/screens/long-list.tsx';
import { SearchField } from '../../core/screens/search-field.tsx';
import { useLongSearch } from '../../core/screens/use-long-search.ts';
import { useRead } from '../../core/screens/use-read.ts';
import type { InventoryVariantRow } from '../variant-rows.ts';
import { GoodsRow } from './goods-row.tsx';

/** Lists stocked goods and closes with the row that was tapped. */
export function GoodsPicker() {
  const close = useClose<InventoryVariantRow>();
  const { wanted, change, readMore } = useLongSearch({ search: '' });
  const goods = useRead(call.listInventoryVariants, wanted);
  const { search } = wanted;
  return (
    <Screen title="Pilih barang" fixed>
      <Stack sx={{ height: '100%', maxWidth: 760, mx: 'auto' }}>
        <Box sx={{ p: 2 }}>
          <SearchField
            hint="Cari nama, SKU, atau barcode"
            value={search}
            onChange={(text) => change({ search: text })}
          />
        </Box>
        {goods?.length === 0 && (
          <CenteredNotice>{search.trim() ? `Tidak ada barang "${search}"` : 'Belum ada barang berstok'}</CenteredNotice>
        )}
        {goods && goods.length > 0 && (
          <LongList key={search} rows={goods} idOf={(row) => row.variant_id} onEnd={() => readMore(goods.length)}>
            {(row) => <GoodsRow row={row} onClick={() => close(row)} />}
          </LongList>
        )}
      </Stack>
    </Screen>
  );
}
