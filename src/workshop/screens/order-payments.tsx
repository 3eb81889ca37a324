import ChevronRight from '@mui/icons-material/ChevronRight';
import Receipt from '@mui/icons-material/ReceiptLongOutlined';
import Box from '@mui/material/Box';
import { AmountRow, useNavigator } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { OrderPaymentPanel } from '../../pos/screens/order-payment-panel.tsx';
import { SaleDetailPanel } from '../../sales/screens/sale-detail-panel.tsx';
import { call } from '../../screen_pieces/call.ts';
import { ListRow, RowList } from '../../screen_pieces/list-row.tsx';
import { useMayCall } from '../../screen_pieces/session.tsx';
import type { ServiceOrderView } from '../order-view.ts';

/** What is paid, what isn't, and the sales that brought the money in. */
export function OrderPayments({ order }: { order: ServiceOrderView }) {
  const { push } = useNavigator();
  const maySeeSales = useMayCall()(call.sales.loadSaleDetail);
  if (!order.money) return null;
  const { payment, sales } = order.money;
  return (
    <>
      {order.status !== 'CANCELLED' && <OrderPaymentPanel order={order} payment={payment} />}
      {sales.length > 0 && (
        <RowList>
          {sales.map(({ id, number, grandTotal, isVoided, hasDebt }) => {
            const title = `Dibayar: ${number}${isVoided ? ' (dibatalkan)' : hasDebt ? ' (belum lunas)' : ''}`;
            const amount = formatRupiah(grandTotal);
            if (!maySeeSales) {
              return (
                <Box key={id} sx={{ px: 2, py: 1 }}>
                  <AmountRow label={title} value={amount} />
                </Box>
              );
            }
            return (
              <ListRow
                key={id}
                icon={<Receipt />}
                title={title}
                details="Lihat struk, kirim WA, retur, atau batalkan"
                amount={amount}
                trailing={<ChevronRight />}
                onClick={() => push(<SaleDetailPanel id={id} />)}
              />
            );
          })}
        </RowList>
      )}
    </>
  );
}
