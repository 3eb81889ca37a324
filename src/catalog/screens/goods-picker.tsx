import Search from '@mui/icons-material/Search';
import InputAdornment from '@mui/material/InputAdornment';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { Screen, useClose, useWindowSize } from 'kovani_mobile_ui';
import { useState } from 'react';
import { formatQtyMilli, formatRupiah } from '../../core/formats.ts';
import { call } from '../../core/screens/call.ts';
import { useRead } from '../../core/screens/use-read.ts';
import { type InventoryVariantRow, variantDisplayName } from '../variant-rows.ts';
import { LongList } from './long-list.tsx';

const pageSize = 100;

/** Lists stocked goods and closes with the row that was tapped. */
export function GoodsPicker() {
  const close = useClose<InventoryVariantRow>();
  const { height } = useWindowSize();
  const [{ search, limit }, setWanted] = useState({ search: '', limit: pageSize });
  const goods = useRead(call.listInventoryVariants, { search, limit });
  return (
    <Screen title="Cari barang" fixed>
      <Stack sx={{ height: '100%', maxWidth: 760, mx: 'auto' }}>
        <TextField
          placeholder="Cari nama, SKU, atau barcode"
          // On a phone held sideways the keyboard would leave nothing of the list.
          autoFocus={height >= 500}
          value={search}
          onChange={(event) => setWanted({ search: event.target.value, limit: pageSize })}
          sx={{ p: 2 }}
          slotProps={{
            htmlInput: { type: 'search', 'aria-label': 'Cari barang' },
            input: {
              startAdornment: (
                <InputAdornment position="start">
                  <Search />
                </InputAdornment>
              ),
            },
          }}
        />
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

function GoodsRow({ row, onClick }: { row: InventoryVariantRow; onClick: () => void }) {
  return (
    <ListItemButton divider sx={{ gap: 2 }} onClick={onClick}>
      <ListItemText
        primary={variantDisplayName(row)}
        secondary={[formatRupiah(row.sell_price), row.sku].filter(Boolean).join(' · ')}
      />
      <Typography>
        {formatQtyMilli(row.on_hand_milli)} {row.unit_code}
      </Typography>
    </ListItemButton>
  );
}
