import { AmountRow, MaxWidthContainer, Screen, SectionHeader } from 'kovani_mobile_ui';
import { paymentMethodLabel } from '../../cash/payment-methods.ts';
import { formatDayMonthTime } from '../../core/dates.ts';
import { call } from '../../screen_pieces/call.ts';
import { DebtEntry, DebtFacts, DebtPayments } from '../../screen_pieces/debt-pieces.tsx';
import { CardList } from '../../screen_pieces/list-row.tsx';
import { RefusedScreen } from '../../screen_pieces/refused-screen.tsx';
import { useReadOrRefusal } from '../../screen_pieces/use-read.ts';
import { DebtContactLinkPanel } from './debt-contact-link-panel.tsx';
import { ReceivableActions } from './receivable-actions.tsx';

/** One debt of a customer: what is left of it, what can be done about it, and what was. */
export function ReceivablePanel({ id }: { id: string }) {
  const { answer: detail, refusal } = useReadOrRefusal(call.receivables.getReceivableDetail, id);
  if (!detail) return <RefusedScreen title="Piutang" refusal={refusal} />;
  const { receivable, phone, payments, notes, debtBook } = detail;
  const { number, customerName, saleNumber, plate, status } = receivable;
  return (
    <Screen title={number}>
      <MaxWidthContainer maxWidth={840}>
        <DebtFacts
          debt={receivable}
          amountLabel="Jumlah piutang"
          overpaidLabel="Lebih, masuk saldo"
          restId="receivable-remaining"
        >
          <AmountRow label="Pelanggan" value={customerName} />
          {phone && <AmountRow label="No. HP" value={phone} />}
          {plate && <AmountRow label="Plat nomor" value={plate} />}
          {saleNumber && <AmountRow label="Transaksi" value={saleNumber} />}
        </DebtFacts>
        {status === 'OPEN' && <ReceivableActions detail={detail} />}
        {debtBook && <DebtContactLinkPanel state={debtBook} name={customerName} />}
        <DebtPayments payments={payments} labelOf={({ method }) => paymentMethodLabel(method)} />
        {notes.length > 0 && <SectionHeader title="Catatan" />}
        <CardList gap={1}>
          {notes.map(({ id: noteId, note, at, userName }) => (
            <DebtEntry key={noteId} title={note} details={[formatDayMonthTime(at), userName]} />
          ))}
        </CardList>
      </MaxWidthContainer>
    </Screen>
  );
}
