import Move from '@mui/icons-material/SwapHorizOutlined';
import Alert from '@mui/material/Alert';
import AlertTitle from '@mui/material/AlertTitle';
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import { call } from '../../screen_pieces/call.ts';
import { useAction } from '../../screen_pieces/use-action.ts';
import type { ServiceOrderView } from '../order-view.ts';

/** Says that an order is on its way to another outlet, which takes it in here. */
export const OrderTransfer = ({ order: { transfer } }: { order: ServiceOrderView }) =>
  transfer && <PendingTransfer {...transfer} />;

function PendingTransfer({ id, target, reason, canAccept, canCancel }: NonNullable<ServiceOrderView['transfer']>) {
  const accept = useAction(call.serviceOrders.acceptOrderTransfer, 'Order diterima di cabang ini');
  const cancel = useAction(call.serviceOrders.cancelOrderTransfer, 'Pemindahan dibatalkan');
  const busy = accept.busy || cancel.busy;
  return (
    <Alert severity="info" icon={<Move />} data-testid="order-transfer">
      <AlertTitle>Sedang dipindah ke {target}</AlertTitle>
      {reason}. Order terkunci sampai diterima.
      <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', gap: 1, mt: 1 }}>
        {canAccept && (
          <Button variant="contained" disabled={busy} data-testid="transfer-receive" onClick={() => accept.run(id)}>
            Terima di sini
          </Button>
        )}
        {canCancel && (
          <Button variant="outlined" disabled={busy} data-testid="transfer-cancel" onClick={() => cancel.run(id)}>
            Batalkan pemindahan
          </Button>
        )}
      </Stack>
    </Alert>
  );
}
