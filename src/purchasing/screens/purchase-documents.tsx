import { Screen, useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { RefusedScreen } from '../../screen_pieces/refused-screen.tsx';
import { useReadOrRefusal } from '../../screen_pieces/use-read.ts';
import { GoodsReceiptContents } from './goods-receipt-contents.tsx';
import { PayableContents } from './payable-contents.tsx';

// The two papers of a purchase lead to each other, which is why they stand in one file.

/** One delivery as it was posted. */
export function GoodsReceiptPanel({ id }: { id: string }) {
  const { push } = useNavigator();
  const { answer: detail, refusal } = useReadOrRefusal(call.purchasing.loadGoodsReceiptDetail, id);
  if (!detail) return <RefusedScreen refusal={refusal} />;
  return (
    <Screen title={detail.receipt.number}>
      <GoodsReceiptContents detail={detail} onOpenPayable={(payableId) => push(<PayablePanel id={payableId} />)} />
    </Screen>
  );
}

/** One debt to a supplier. */
export function PayablePanel({ id }: { id: string }) {
  const { push } = useNavigator();
  const { answer: detail, refusal } = useReadOrRefusal(call.purchasing.getPayableDetail, id);
  if (!detail) return <RefusedScreen title="Utang" refusal={refusal} />;
  return (
    <Screen title={detail.payable.number}>
      <PayableContents detail={detail} onOpenReceipt={(receiptId) => push(<GoodsReceiptPanel id={receiptId} />)} />
    </Screen>
  );
}
