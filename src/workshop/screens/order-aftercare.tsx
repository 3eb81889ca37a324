import Receipt from '@mui/icons-material/ReceiptLongOutlined';
import Claim from '@mui/icons-material/VerifiedUserOutlined';
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import { useNavigator } from 'kovani_mobile_ui';
import { usePrintOrShare } from '../../printing/screens/use-print-or-share.ts';
import { call } from '../../screen_pieces/call.ts';
import { isWorkshopKind } from '../../service_orders/order-kinds.ts';
import { useOpenOrder } from '../../service_orders/screens/open-order.tsx';
import type { ServiceOrderView } from '../order-view.ts';
import { WarrantyClaimScreen } from './warranty-claim-screen.tsx';

/** What customers come back for after they have fetched their vehicle. */
export function OrderAftercare({ order: { id, kind, status, money, details } }: { order: ServiceOrderView }) {
  const { push } = useNavigator();
  const openOrder = useOpenOrder();
  const receipt = usePrintOrShare(call.workshop.loadServiceReceipt);
  if (status !== 'PICKED_UP') return null;
  const { vehicleId } = details;
  const claim = async (claimed: string) => {
    const newOrderId = await push<string>(<WarrantyClaimScreen vehicleId={claimed} />);
    if (newOrderId) openOrder(newOrderId);
  };
  return (
    <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', gap: 1, '& > *': { flex: '1 1 14rem' } }}>
      {isWorkshopKind(kind) && vehicleId && (
        <Button variant="outlined" startIcon={<Claim />} data-testid="order-claim" onClick={() => claim(vehicleId)}>
          Klaim garansi
        </Button>
      )}
      {money && (
        <Button
          variant="outlined"
          startIcon={<Receipt />}
          loading={receipt.busy}
          loadingPosition="start"
          data-testid="order-invoice"
          onClick={() => receipt.run(id)}
        >
          Cetak / kirim nota servis
        </Button>
      )}
    </Stack>
  );
}
