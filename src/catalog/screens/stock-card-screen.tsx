import Edit from '@mui/icons-material/EditOutlined';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import Toolbar from '@mui/material/Toolbar';
import Typography from '@mui/material/Typography';
import { Screen, useClose, useNavigator } from 'kovani_mobile_ui';
import { variantDisplayName } from '../variant-rows.ts';
import { ProductEditor } from './product-editor.tsx';
import { StockCardRows } from './stock-card-rows.tsx';
import { useStockCard } from './use-stock-card.ts';

/** What there is of a variant at this outlet, and how it came to that. */
export function StockCardScreen({ variantId }: { variantId: string }) {
  const close = useClose();
  const card = useStockCard(variantId, close);
  return (
    <Screen
      title={card && variantDisplayName(card.variant)}
      fixed
      actions={card?.mayEditProduct && <EditButton itemId={card.variant.item_id} />}
    >
      <Stack sx={{ height: '100%' }}>{card && <StockCardRows card={card} />}</Stack>
    </Screen>
  );
}

interface StockCardPaneProps {
  variantId: string;
  /** The goods were taken out of sale, and their card with them. */
  onGone: () => void;
}

/** The card beside the list that it was chosen from. */
export function StockCardPane({ variantId, onGone }: StockCardPaneProps) {
  const card = useStockCard(variantId, onGone);
  if (!card) return null;
  return (
    <Stack sx={{ height: '100%' }}>
      <Toolbar disableGutters sx={{ px: 2, borderBottom: 1, borderColor: 'divider', bgcolor: 'background.paper' }}>
        <Typography component="h2" variant="h6" noWrap sx={{ flexGrow: 1 }}>
          {variantDisplayName(card.variant)}
        </Typography>
        {card.mayEditProduct && <EditButton itemId={card.variant.item_id} />}
      </Toolbar>
      <StockCardRows card={card} />
    </Stack>
  );
}

function EditButton({ itemId }: { itemId: string }) {
  const { push } = useNavigator();
  return (
    <IconButton aria-label="Ubah" onClick={() => push(<ProductEditor itemId={itemId} isPackage={false} />)}>
      <Edit />
    </IconButton>
  );
}
