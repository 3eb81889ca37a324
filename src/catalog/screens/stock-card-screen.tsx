import Edit from '@mui/icons-material/EditOutlined';
import IconButton from '@mui/material/IconButton';
import { Screen, useClose, useNavigator } from 'kovani_mobile_ui';
import { variantDisplayName } from '../variant-rows.ts';
import { ProductEditor } from './product-editor.tsx';
import { StockCardContents } from './stock-card-contents.tsx';
import { useStockCard } from './use-stock-card.ts';

/** What there is of a variant at this outlet, and how it came to that. */
export function StockCardScreen({ id }: { id: string }) {
  const { push } = useNavigator();
  const close = useClose();
  const card = useStockCard(id, close);
  return (
    <Screen
      title={card && variantDisplayName(card.variant)}
      actions={
        card?.mayEditProduct && (
          <IconButton
            aria-label="Ubah"
            onClick={() => push(<ProductEditor itemId={card.variant.itemId} isPackage={false} />)}
          >
            <Edit />
          </IconButton>
        )
      }
    >
      {card && <StockCardContents card={card} />}
    </Screen>
  );
}
