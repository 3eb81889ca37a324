import { useNavigator } from 'kovani_mobile_ui';
import { useCashCheck } from '../../cash/screens/use-cash-check.tsx';
import { formatRupiah } from '../../core/formats.ts';
import { SaleDoneSheet } from '../../pos/screens/sale-done-sheet.tsx';
import { useCanPrint, usePrintOrShare } from '../../printing/screens/use-print-or-share.ts';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { usePartsCheck } from '../../workshop/screens/use-parts-check.tsx';
import { type PickupDone, PickupSheet } from './pickup-sheet.tsx';
import { useNewWorkCheck } from './use-new-work.tsx';

/** Lets a customer pay for an order and take it home, with a receipt. */
export function usePickup(): (orderId: string) => Promise<void> {
  const { showSheet } = useNavigator();
  const { showMessage } = useFeedback();
  const ensureCanTakeCash = useCashCheck();
  const canPrint = useCanPrint();
  const receipt = usePrintOrShare(call.sales.loadSaleReceipt);
  const hasParts = usePartsCheck();
  const isAllDone = useNewWorkCheck();
  return async (orderId) => {
    if (!(await hasParts(orderId)) || !(await isAllDone(orderId))) return;
    if (!(await ensureCanTakeCash())) return;
    const result = await showSheet<PickupDone>(<PickupSheet orderId={orderId} />);
    if (!result) return;
    const { sale, excessRefunded, excessKept, excessMethod } = result;
    const isCash = excessMethod === 'CASH';
    const way = isCash ? '' : ' lewat transfer';
    if (excessRefunded > 0) showMessage(`Lebih bayar ${formatRupiah(excessRefunded)} dikembalikan${way}`);
    else if (excessKept > 0) showMessage(`Lebih bayar ${formatRupiah(excessKept)} jadi saldo pelanggan`);
    if (!sale) return;
    const printing = canPrint ? receipt.run(sale.saleId, { cashAmount: isCash ? excessRefunded : 0 }) : undefined;
    // It tells the plate, and how long each line is good for.
    const loadShared = () => call.workshop.loadServiceReceipt(orderId);
    await showSheet(
      <SaleDoneSheet
        sale={sale}
        excess={{ amount: excessRefunded, method: excessMethod }}
        loadShared={loadShared}
        printing={printing}
      />,
    );
  };
}
