import Pause from '@mui/icons-material/PauseCircleOutlined';
import Badge from '@mui/material/Badge';
import Button from '@mui/material/Button';
import { useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { cartFromDocument } from '../cart-document.ts';
import { HeldSalesScreen } from './held-sales-screen.tsx';
import { HoldCartDialog } from './hold-cart-dialog.tsx';
import { changeCart, currentCart } from './open-cart.ts';

/** Puts the cart at this counter aside, and takes up another. Each gives true once that is done. */
export function useHeldSales() {
  const { push, showDialog } = useNavigator();
  const restore = useAction(async (id: string) => {
    const { heldSale, document } = await call.pos.restoreHeldSale(id);
    changeCart(() => ({ ...cartFromDocument(document), heldSale: { id, label: heldSale.label } }));
    return true;
  });

  return {
    holdCart: async () => (await showDialog<boolean>(<HoldCartDialog cart={currentCart()} />)) === true,
    takeUpCart: async () => {
      if (currentCart().lines.length > 0 && !(await showDialog<boolean>(cartInTheWay))) return false;
      const id = await push<string>(<HeldSalesScreen />);
      return id !== undefined && (await restore.run(id)) === true;
    },
  };
}

/** How many carts were put aside; null where none can be. */
export const useHeldCount = (): number | null => useRead(call.pos.countHeldSales) ?? null;

export function HeldSalesButton({ onClick }: { onClick: () => void }) {
  const count = useHeldCount();
  if (count === null) return null;
  return (
    <Button
      data-testid="sale-holds"
      startIcon={
        <Badge color="secondary" badgeContent={count} max={999} anchorOrigin={{ vertical: 'top', horizontal: 'left' }}>
          <Pause />
        </Badge>
      }
      onClick={onClick}
    >
      Ditahan
    </Button>
  );
}

const cartInTheWay = (
  <ConfirmDialog
    title="Keranjang masih berisi"
    text="Tahan dulu keranjang ini, atau kosongkan untuk melanjutkan transaksi lain?"
    confirmLabel="Kosongkan"
  />
);
