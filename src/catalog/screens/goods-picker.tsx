import Search from '@mui/icons-material/Search';
import InputAdornment from '@mui/material/InputAdornment';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { Screen, useClose, useWindowSize } from 'kovani_mobile_ui';
import { useState } from 'react';
import { call } from '../../core/screens/call.ts';
import { useRead } from '../../core/screens/use-read.ts';
import { LongList } from './long-list.tsx';

/** Closes with the goods that were tapped. */
export function GoodsPicker() {
  const close = useClose<InventoryVariant>();
  const { height } = useWindowSize();
  const [search, setSearch] = useState('');
  const goods = useRead(call.listInventoryVariants, search);
  return (
    <Screen title="Cari barang" fixed>
      <Stack sx={{ height: '100%', maxWidth: 760, mx: 'auto' }}>
        <TextField
          placeholder="Cari nama, SKU, atau barcode"
          // On a phone held sideways the keyboard would leave nothing of the list.
          autoFocus={height >= 500}
          value={search}
          onChange={(event) => setSearch(event.target.value)}
          sx={{ p: 2 }}
          slotProps={{
            htmlInput: { type: 'search', 'aria-label': 'Cari barang', enterKeyHint: 'search' },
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
          <Typography color="text.secondary" sx={{ p: 3, textAlign: 'center' }}>
            {search.trim() ? `Tidak ada barang "${search}"` : 'Belum ada barang berstok'}
          </Typography>
        )}
        {goods && (
          <LongList rows={goods} idOf={({ variantId }) => variantId}>
            {(row) => (
              <ListItemButton divider onClick={() => close(row)}>
                <ListItemText primary={row.label} secondary={row.sku} />
              </ListItemButton>
            )}
          </LongList>
        )}
      </Stack>
    </Screen>
  );
}
