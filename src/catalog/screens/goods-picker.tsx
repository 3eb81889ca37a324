import Box from '@mui/material/Box';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { Screen, useClose } from 'kovani_mobile_ui';
import { useState } from 'react';
import { call } from '../../core/screens/call.ts';
import { LongList } from '../../core/screens/long-list.tsx';
import { SearchField } from '../../core/screens/search-field.tsx';
import { useRead } from '../../core/screens/use-read.ts';
import type { InventoryVariantRow } from '../variant-rows.ts';
import { GoodsRow } from './goods-row.tsx';

const pageSize = 100;

/** Lists stocked goods and closes with the row that was tapped. */
export function GoodsPicker() {
  const close = useClose<InventoryVariantRow>();
  const [{ search, limit }, setWanted] = useState({ search: '', limit: pageSize });
  const goods = useRead(call.listInventoryVariants, { search, limit });
  return (
    <Screen title="Cari barang" fixed>
      <Stack sx={{ height: '100%', maxWidth: 760, mx: 'auto' }}>
        <Box sx={{ p: 2 }}>
          <SearchField
            hint="Cari nama, SKU, atau barcode"
            value={search}
            onChange={(text) => setWanted({ search: text, limit: pageSize })}
          />
        </Box>
        {goods?.length === 0 && (
          <Typography color="textSecondary" sx={{ p: 3, textAlign: 'center' }}>
            {search.trim() ? `Tidak ada barang "${search}"` : 'Belum ada barang berstok'}
          </Typography>
        )}
        {goods && (
          <LongList
            key={search}
            rows={goods}
            idOf={(row) => row.variant_id}
            onEnd={() => {
              if (goods.length === limit) setWanted({ search, limit: limit + pageSize });
            }}
          >
            {(row) => <GoodsRow row={row} onClick={() => close(row)} />}
          </LongList>
        )}
      </Stack>
    </Screen>
  );
}
