import { useNavigator } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import type { OrderLine } from '../../service_orders/order-records.ts';
import { DownPaymentDialog } from './down-payment-dialog.tsx';
import { PartArrivedDialog } from './part-arrived-dialog.tsx';
import { type OrderedPart, SpecialOrderDialog } from './special-order-dialog.tsx';
import { useSupplierMessage } from './use-supplier-message.tsx';

/** Parts that are bought for one customer: how they are ordered, and what happens when they come. */
export function usePartOrders(orderId: string) {
  const { showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  const writeToSupplier = useSupplierMessage();

  /** Where the workshop asks for money first, it is taken on the way. */
  const payDeposit = async (missing: number): Promise<boolean> => {
    const wantsToPay = await showDialog<boolean>(
      <ConfirmDialog
        title="DP part pesanan"
        text={`Bengkel ini mewajibkan DP sebelum part dipesan. Terima DP minimal ${formatRupiah(missing)} dulu.`}
        confirmLabel="Terima DP"
        ids={{ confirm: 'part-dp' }}
      />,
    );
    return (
      wantsToPay === true && (await showDialog<boolean>(<DownPaymentDialog orderId={orderId} due={missing} />)) === true
    );
  };

  const orderPart = async (line: OrderLine): Promise<void> => {
    const { missingDeposit, ...start } = await call.workshop.loadPartOrderStart(orderId, line.id);
    if (missingDeposit > 0 && !(await payDeposit(missingDeposit))) return;
    const ordered = await showDialog<OrderedPart>(<SpecialOrderDialog orderId={orderId} line={line} {...start} />);
    if (!ordered) return;
    const { status, supplierId } = ordered;
    const text = status === 'WAITING_PARTS' ? 'Part dipesan — order menunggu part' : 'Part dipesan';
    if (!supplierId) showMessage(text);
    else showMessage(text, { seconds: 10, action: { label: 'Kirim WA', run: () => writeToSupplier.run(supplierId) } });
  };

  const partArrived = async (lineId: string): Promise<void> => {
    const message = await call.workshop.markSpecialPartArrived(orderId, lineId);
    await showDialog(<PartArrivedDialog orderId={orderId} lineId={lineId} message={message} />);
  };

  return { orderPart, partArrived };
}
