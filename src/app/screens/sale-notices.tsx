/*
 * Draws the home screen's cards about sales that need somebody: requests to void, orders that were
 * paid twice, and money not yet confirmed. Each card opens the sale or the list where the matter
 * is settled, and with nothing waiting no card appears. In the texts about double payments a
 * method is named once, however often it was used: two cash payments and one by QRIS read 'Tunai +
 * QRIS'.
 */
import Void from '@mui/icons-material/Block';
import ToCheck from '@mui/icons-material/FactCheckOutlined';
import PaidTwiceIcon from '@mui/icons-material/PriorityHigh';
import { useNavigator } from 'kovani_mobile_ui';
import { paymentMethodLabel } from '../../cash/payment-methods.ts';
import { formatRupiah } from '../../core/formats.ts';
import { SaleDetailPanel } from '../../sales/screens/sale-detail-panel.tsx';
import { TransactionsScreen } from '../../sales/screens/transactions-screen.tsx';
import { waitingCountText } from '../../sales/transaction-text.ts';
import { NoticeCard } from '../../screen_pieces/home-pieces.tsx';
import type { PaidTwice } from '../../service_orders/pickup/paid-once.ts';
import type { WorkshopHome } from '../../workshop/workshop-home.ts';

/** What can't wait until tomorrow: then a sale can't be voided any more, and nobody remembers who paid how. */
export function SaleNotices({ sales, paidTwice }: Pick<WorkshopHome, 'sales' | 'paidTwice'>) {
  const { push } = useNavigator();
  const { voidRequests } = sales;
  // With an empty list requested is undefined and the card is left out. A single request opens
  // that sale directly; from two on, others has an entry and the card opens the list instead.
  const [requested, ...others] = voidRequests;
  // All void requests share one card, while each double payment gets its own. That one is keyed by
  // the voided sale and opens it, not the sale that was kept.
  return (
    <>
      {requested && (
        <NoticeCard
          id="home-void-card"
          title={`Minta dibatalkan: ${waitingCountText(voidRequests.length)} transaksi`}
          text={voidRequests.map(({ number, requestedBy }) => `${number} ${requestedBy ?? ''}`.trim()).join(' · ')}
          icon={Void}
          open={() =>
            push(others.length > 0 ? <TransactionsScreen opened="ANSWER" /> : <SaleDetailPanel id={requested.id} />)
          }
        />
      )}
      {paidTwice.map(({ orderNumber, kept, voided }) => (
        <NoticeCard
          key={voided.saleId}
          id="home-paid-twice-card"
          title={`${orderNumber} dibayar dua kali`}
          text={`Berlaku: ${paymentText(kept)} · Dibatalkan: ${paymentText(voided)}`}
          icon={PaidTwiceIcon}
          open={() => push(<SaleDetailPanel id={voided.saleId} />)}
        />
      ))}
    </>
  );
}

/** Leads to the transfers and the like that nobody has seen arrive. */
export function MoneyToCheck({ count }: { count: number }) {
  const { push } = useNavigator();
  // Has to stay below useNavigator, since the count may go from 0 to 1 between renders and the
  // hook must run in both.
  if (count === 0) return null;
  return (
    <NoticeCard
      id="home-to-check-card"
      title={`Perlu dicek: ${waitingCountText(count)} transaksi`}
      text="Transfer atau QRIS yang belum dipastikan masuk"
      icon={ToCheck}
      open={() => push(<TransactionsScreen opened="MONEY" />)}
    />
  );
}

/** "INV-20260105-0001 Tunai + QRIS Rp50.000" */
const paymentText = ({ number, methods, amount }: PaidTwice['kept']): string =>
  [number, [...new Set(methods.map(paymentMethodLabel))].join(' + ') || 'belum dibayar', formatRupiah(amount)].join(
    ' ',
  );
