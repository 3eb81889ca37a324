/*
 * Manages which item prices are public and in what order. The list is read from the server, and
 * each action (move, remove, pick, take the best sellers) saves a complete new list of ids through
 * setPublicPriceItems, with no separate save step. The order of the ids is the order of the rows.
 * Picking happens in PublicItemPicker, which returns the ids for this component to save.
 */
import Down from '@mui/icons-material/ArrowDownward';
import Up from '@mui/icons-material/ArrowUpward';
import Checklist from '@mui/icons-material/Checklist';
import Remove from '@mui/icons-material/Close';
import Trending from '@mui/icons-material/TrendingUp';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import List from '@mui/material/List';
import ListItem from '@mui/material/ListItem';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { publicSite } from '../../platform/browser/server-address.ts';
import { call } from '../../screen_pieces/call.ts';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { PublicCatalogItem } from '../public-price-items.ts';
import { mostPublicPrices } from '../publishing/public-prices.ts';
import { PublicItemPicker, priceWithUnit } from './public-item-picker.tsx';

/** Whose prices customers see on the map, and in which order. For who manages the catalogue. */
export function PublicPrices() {
  const items = useRead(call.directory.listPublicPriceItems);
  const { showSheet } = useNavigator();
  // Moving, removing and picking share this action. The best sellers have their own, as they first
  // fetch their ids and then save them; those ids replace the current choice and its order, and
  // aren't added to it.
  const save = useAction(call.directory.setPublicPriceItems);
  const showBestSellers = useAction(async () =>
    call.directory.setPublicPriceItems(await call.directory.topSellingItemIds()),
  );
  // Nothing is drawn before the list has been read. Every action starts from the current ids, so
  // acting without them could overwrite the saved choice.
  if (!items) return null;
  const ids = items.map(({ id }) => id);
  // Either action locks both buttons below the list, so that picking and taking the best sellers
  // don't run at the same time.
  const isBusy = save.busy || showBestSellers.busy;
  const edit = async () => {
    const chosen = await showSheet<string[]>(<PublicItemPicker shown={ids} />);
    // Closing the sheet without an answer saves nothing. An empty array is truthy, so unticking
    // everything and confirming does save an empty list.
    if (chosen) await save.run(chosen);
  };
  // Each row gets its moves ready-made from its place, or false where there is nowhere to go: the
  // first can't move up, the last can't move down, and a single item can do neither.
  return (
    <Stack component="section">
      <SectionHeader title={`Harga yang tampil di ${publicSite} (maks. ${mostPublicPrices})`} />
      <Typography variant="body2" color="textSecondary">
        Centang layanan/produk yang harganya ingin Anda tampilkan. "Mulai dari Rp…" dihitung dari yang termurah. Paket
        servis tampil tanpa harga part, kecuali "Harga paket tetap".
      </Typography>
      {items.length === 0 ? (
        <Typography data-testid="pp-prices-empty">Belum ada yang dipilih.</Typography>
      ) : (
        <List disablePadding data-testid="pp-prices">
          {items.map((item, place) => (
            <PublicPriceRow
              key={item.id}
              item={item}
              moveUp={place > 0 && (() => save.run(movedTo(ids, place, place - 1)))}
              moveDown={place < ids.length - 1 && (() => save.run(movedTo(ids, place, place + 1)))}
              remove={() => save.run(ids.toSpliced(place, 1))}
            />
          ))}
        </List>
      )}
      <Stack
        direction="row"
        useFlexGap
        sx={{ flexWrap: 'wrap', gap: 1, mt: 1, '& > *': { flex: '1 1 12rem', minHeight: 44 } }}
      >
        <Button
          variant="outlined"
          startIcon={<Checklist />}
          disabled={isBusy}
          data-testid="pp-prices-edit"
          onClick={edit}
        >
          {items.length === 0 ? 'Pilih item' : 'Ubah item'}
        </Button>
        <Button
          variant="outlined"
          startIcon={<Trending />}
          disabled={isBusy}
          data-testid="pp-prices-top"
          onClick={showBestSellers.run}
        >
          Pilih 5 layanan paling laku
        </Button>
      </Stack>
    </Stack>
  );
}

/**
 * Takes the id out and puts it back at `to`, which counts places after the removal. Moving a down
 * in [a, b, c] is from 0 to 1: without a it is [b, c], and inserting at 1 gives [b, a, c].
 * toSpliced copies, so `ids` stays as it was. `from` must be a valid place, since the cast hides
 * an undefined id from the type checker.
 */
const movedTo = (ids: readonly string[], from: number, to: number): string[] =>
  ids.toSpliced(from, 1).toSpliced(to, 0, ids[from] as string);

interface PublicPriceRowProps {
  item: PublicCatalogItem;
  /** False at the end of the list. */
  moveUp: false | (() => void);
  /**
   * Like moveUp, this is either false or a function that saves the new order at once.
   */
  moveDown: false | (() => void);
  /**
   * Always there, unlike the moves; even the last remaining item can be removed, which leaves the
   * list empty.
   */
  remove: () => void;
}

/**
 * Draws one item and leaves all decisions to its parent. A move that is false disables its button,
 * and `|| undefined` is there because onClick doesn't accept false.
 */
const PublicPriceRow = ({ item, moveUp, moveDown, remove }: PublicPriceRowProps) => (
  <ListItem divider data-testid={`pp-price-row-${item.id}`}>
    <ListItemText
      primary={item.name}
      secondary={priceWithUnit(item)}
      slotProps={{ primary: { noWrap: true } }}
      sx={{ minWidth: 0 }}
    />
    <IconButton
      aria-label="Naikkan"
      disabled={!moveUp}
      data-testid={`pp-price-up-${item.id}`}
      onClick={moveUp || undefined}
    >
      <Up />
    </IconButton>
    <IconButton
      aria-label="Turunkan"
      disabled={!moveDown}
      data-testid={`pp-price-down-${item.id}`}
      onClick={moveDown || undefined}
    >
      <Down />
    </IconButton>
    <IconButton aria-label="Hapus" onClick={remove}>
      <Remove />
    </IconButton>
  </ListItem>
);
