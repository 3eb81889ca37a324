/*
 * Shows a switch for one item's public price and saves as soon as it is turned. The server call
 * takes the whole list of public items, so the switch reads that list and sends it back with this
 * item added or taken out. Nothing is drawn for people who may not manage the catalogue, or while
 * there is no list to work from.
 */
import Globe from '@mui/icons-material/Public';
import Box from '@mui/material/Box';
import Card from '@mui/material/Card';
import { publicSite } from '../../platform/browser/server-address.ts';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { SwitchRow } from '../../screen_pieces/fields.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useReadOrRefusal } from '../../screen_pieces/use-read.ts';
import { mostPublicPrices } from '../publishing/public-prices.ts';

/** Whether customers see the price of an item on the map. It holds at once, and is only for who manages the catalogue. */
export function PublicPriceSwitch({ itemId }: { itemId: string }) {
  const mayManage = useMay('catalog.manage');
  const { answer: items } = useReadOrRefusal(call.directory.listPublicPriceItems);
  const { showMessage } = useFeedback();
  const save = useAction(call.directory.setPublicPriceItems);
  // This return has to stay below the hooks, which React needs to run in the same order on every
  // render.
  if (!mayManage || !items) return null;
  // The switch is on when this is shorter than the full list. With items [a, b, c] and b as this
  // item, others is [a, c], and 2 < 3 means shown.
  const others = items.map(({ id }) => id).filter((id) => id !== itemId);
  const change = async (isShown: boolean) => {
    // Only turning on can pass the maximum; turning off is always let through.
    if (isShown && others.length >= mostPublicPrices) {
      showMessage(`Maksimal ${mostPublicPrices} item yang tampil di ${publicSite}`);
    } else {
      // Turning on puts the item last, so the order of the others is kept: from [a, c] it saves
      // [a, c, b].
      await save.run(isShown ? [...others, itemId] : others);
    }
  };
  return (
    <Card sx={{ display: 'flex', alignItems: 'center', gap: 2, mt: 2, px: 2, py: 1, color: 'text.secondary' }}>
      <Globe />
      <Box sx={{ flexGrow: 1, minWidth: 0, overflowWrap: 'anywhere', color: 'text.primary' }}>
        <SwitchRow
          id="public-price-toggle"
          label={`Tampil di ${publicSite}`}
          hint="Tampilkan harga item ini di halaman toko Kovani"
          checked={others.length < items.length}
          disabled={save.busy}
          onChange={change}
        />
      </Box>
    </Card>
  );
}
