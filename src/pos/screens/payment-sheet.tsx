/*
 * Loads the bill of a cart, lets the cashier enter how it is paid, and closes with the finished
 * sale. The outer component waits for the bill; the inner one holds the entry and works out the
 * payment from bill and entry on each render, so fields, labels and footer agree. Submitting runs
 * the credit question, then the sale, then the proof photo, then the close. A newer bill reaches
 * the entry only through the agreed one, so the total shown is also the total sent.
 */
import Box from '@mui/material/Box';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import Typography from '@mui/material/Typography';
import { AmountRow, LargeAmountRow, useClose, useStayOpen } from 'kovani_mobile_ui';
import { useState } from 'react';
import { formatRupiah } from '../../core/formats.ts';
import type { PickedPhoto } from '../../platform/photos.ts';
import { canHaveProof } from '../../sales/payment-proofs/payment-proof.ts';
import { PaymentProofField, useSaveProofAfterSale } from '../../sales/screens/payment-proofs.tsx';
import { call } from '../../screen_pieces/call.ts';
import { SwitchRow } from '../../screen_pieces/fields.tsx';
import { ChosenPhotos } from '../../screen_pieces/photo-picker.tsx';
import { emptyApproval, SupervisorApprovalPanel } from '../../screen_pieces/supervisor-approval-panel.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { readings, useRead } from '../../screen_pieces/use-read.ts';
import type { CartBill } from '../cart-payment.ts';
import type { SaleCheckoutResult } from '../post-sale.ts';
import { emptyPayment, enteredPayment, type PaymentEntry } from '../tender-entry.ts';
import type { OpenSale } from './open-cart.ts';
import { PaymentFoot } from './payment-foot.tsx';
import { useAgreedBill } from './price-change.tsx';
import { TenderFields } from './tender-fields.tsx';
import { useCreditQuestion } from './use-credit-question.tsx';

/** Takes the money for a cart and closes with the sale. */
export function PaymentSheet({ cart, paymentKey }: OpenSale) {
  // Until there is a bill only the title shows. The inner component mounts with a bill in hand, so
  // its first state can be built from it.
  const bill = useRead(call.pos.loadCartBill, cart);
  return (
    <>
      <DialogTitle sx={{ pb: 0.5 }}>Pembayaran</DialogTitle>
      {bill && <Payment cart={cart} paymentKey={paymentKey} bill={bill} />}
    </>
  );
}

function Payment({ cart, paymentKey, bill: newest }: OpenSale & { bill: CartBill }) {
  // The name `bill` stands for the agreed one from here on. `newest` goes nowhere else, so a new
  // price can't slip into the entry or the sale unseen.
  const [bill, priceChange] = useAgreedBill(newest);
  const close = useClose<SaleCheckoutResult>();
  // Built once, from the bill at mounting. A bill that is agreed later keeps what the cashier has
  // typed.
  const [entry, setEntry] = useState(() => emptyPayment(bill));
  const [photo, setPhoto] = useState<PickedPhoto | null>(null);
  // State without a setter keeps one object for the life of the sheet: the field gets the same one
  // that is read after the sale.
  const [chosen] = useState(() => new ChosenPhotos<PickedPhoto>());
  const saveProof = useSaveProofAfterSale();
  // Merges into the latest entry, not the one of this render, so that two quick changes don't undo
  // each other.
  const change = (part: Partial<PaymentEntry>) => setEntry((earlier) => ({ ...earlier, ...part }));
  const payment = enteredPayment(bill, entry);
  const askAboutCredit = useCreditQuestion(setEntry);

  const form = useForm({ approval: emptyApproval }, async ({ approval: { username, pin } }) => {
    // The answer can be another entry than the one asked about. That is why the payment is worked
    // out again from `answered`; the `payment` of this render still rests on the old entry.
    const answered = await askAboutCredit(bill, entry);
    if (!answered) return;
    const { payments, becomesDebt } = enteredPayment(bill, answered);
    // The key comes from the opener and is the same for every try in this sheet. `agreedTotal` is
    // what the customer was told, and the credentials go along only where the bill needs approval.
    const sale = await call.pos.sellCart(cart, {
      payments,
      idempotencyKey: paymentKey,
      allowPayLater: becomesDebt,
      agreedTotal: bill.total,
      supervisorCredentials: bill.needsApproval ? { username: username.trim(), pin } : null,
    });
    // The customer may have paid in another way after the photo was taken.
    const isProvable = payments.some(({ method }) => canHaveProof(method));
    // No proof is stored for a replayed sale. The last photo that `chosen` gives wins; `photo`
    // stands in when it gives none.
    if (isProvable && !sale.replayed) {
      // It follows its sale: the customer doesn't wait until it is read.
      void saveProof(
        sale.saleId,
        chosen.read().then((late) => late.at(-1) ?? photo),
      );
    }
    close(sale);
  });
  const { busy } = form;
  useStayOpen(busy);
  // When the submit doesn't succeed, all readings become stale. The bill is then read again, and
  // another total comes back as the notice of `useAgreedBill`.
  const submit = async () => {
    // What was refused may rest on a promotion that has ended since the sheet was opened.
    if (!(await form.submit())) await readings.invalidateQueries();
  };

  // The price notice is hidden while busy, so that nobody accepts another bill in the middle of a
  // sale. When credit leaves nothing due, the tender fields go out of sight, but their entry stays
  // in state and returns with them.
  return (
    <>
      {/* In sight while somebody types what was handed over. */}
      <Box sx={{ px: 3, pb: 0.5 }}>
        <LargeAmountRow
          label={payment.creditUsed > 0 ? 'Harus dibayar' : 'Total'}
          value={formatRupiah(payment.due)}
          steppedBack={payment.change > 0}
        />
      </Box>
      <DialogContent ref={form.ref} sx={{ pt: 0 }}>
        {!busy && priceChange}
        {bill.credit > 0 && (
          <SwitchRow
            label={`Pakai saldo pelanggan (${formatRupiah(bill.credit)})`}
            hint={bill.givesPoints ? 'Yang dibayar dengan saldo tidak dapat poin' : undefined}
            checked={entry.usesCredit === true}
            onChange={(usesCredit) => change({ usesCredit })}
          />
        )}
        {payment.creditUsed > 0 && <AmountRow label="Total" value={formatRupiah(bill.total)} />}
        {payment.due > 0 && (
          <>
            <TenderFields
              keys={{ tender: 'tender-method-', amount: 'tender-amount-', add: 'tender-add' }}
              addLabel="Tambah cara bayar lain"
              entry={entry}
              methods={bill.methods}
              due={payment.due}
              isRestOpen={payment.becomesDebt}
              onChange={change}
            />
            {entry.tenders.some(({ method }) => canHaveProof(method)) && (
              <PaymentProofField photo={photo} chosen={chosen} onChange={setPhoto} />
            )}
            {bill.mayPayLater && (
              <SwitchRow
                label="Sisa jadi piutang (bayar nanti)"
                checked={entry.paysLater}
                onChange={(paysLater) => change({ paysLater })}
              />
            )}
            {bill.couldPayLater && (
              <Typography variant="body2" color="textSecondary" sx={{ py: 1 }}>
                Bayar nanti perlu nama: pilih pelanggan dulu di keranjang.
              </Typography>
            )}
          </>
        )}
        {bill.needsApproval && <SupervisorApprovalPanel reason="Diskon melebihi batas kasir." form={form} />}
      </DialogContent>
      <PaymentFoot payment={payment} debtor={bill.debtor} debtLeft={bill.debtLeft} busy={busy} onFinish={submit} />
    </>
  );
}
