/*
 * Lets someone tick the catalogue items whose prices are public, up to a maximum, and hands the
 * ids back to whoever opened it. The ticks live in local state until the save button closes the
 * sheet with them; the caller does the saving. priceWithUnit makes the price text here and in the
 * list of public prices, and leaves out the unit, slash included, when there is none.
 */
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import { useClose } from 'kovani_mobile_ui';
import { useState } from 'react';
import { formatRupiah } from '../../core/formats.ts';
import { publicSite } from '../../platform/browser/server-address.ts';
import { call } from '../../screen_pieces/call.ts';
import { CheckRow } from '../../screen_pieces/fields.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { PublicCatalogItem } from '../public-price-items.ts';
import { mostPublicPrices } from '../publishing/public-prices.ts';

/** Closes with the items whose prices are to be shown: first those that were, then in the order of ticking. */
export function PublicItemPicker({ shown }: { shown: readonly string[] }) {
  const close = useClose<readonly string[]>();
  const items = useRead(call.directory.listPublicCatalogItems);
  // The given ids are just the starting point; later changes of `shown` don't reset the ticks. The
  // order matters, as it is what the caller saves: starting from [a, b], unticking a, ticking c
  // and ticking a again gives [b, c, a].
  const [chosen, setChosen] = useState(shown);
  // With `>=` a list that is already over the maximum counts as full too.
  const isFull = chosen.length >= mostPublicPrices;
  return (
    <>
      <DialogTitle>
        Harga yang tampil di {publicSite} ({chosen.length}/{mostPublicPrices})
      </DialogTitle>
      <DialogContent>
        <LongList rows={items} idOf={({ id }) => id} empty="Belum ada layanan atau produk" rowHeight={62}>
          {(item) => {
            // A full list locks only the rows without a tick. Ticked ones stay open, or there
            // would be no way to make room.
            const isChosen = chosen.includes(item.id);
            return (
              <Box sx={{ py: 0.5 }}>
                <CheckRow
                  id={`pp-price-pick-${item.id}`}
                  label={item.name}
                  hint={priceWithUnit(item)}
                  checked={isChosen}
                  disabled={isFull && !isChosen}
                  onChange={(isTicked) =>
                    setChosen(isTicked ? [...chosen, item.id] : chosen.filter((id) => id !== item.id))
                  }
                />
              </Box>
            );
          }}
        </LongList>
      </DialogContent>
      <DialogActions>
        <Button variant="contained" fullWidth data-testid="pp-prices-pick-done" onClick={() => close(chosen)}>
          Simpan ({chosen.length})
        </Button>
      </DialogActions>
    </>
  );
}

/** "Rp15.000 / pcs" */
export const priceWithUnit = ({ price, unit }: PublicCatalogItem): string =>
  [formatRupiah(price), unit].filter(Boolean).join(' / ');
