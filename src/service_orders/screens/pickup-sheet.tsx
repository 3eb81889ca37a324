import PersonAdd from '@mui/icons-material/PersonAddOutlined';
import Alert from '@mui/material/Alert';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import DialogContent from '@mui/material/DialogContent';
import DialogTitle from '@mui/material/DialogTitle';
import { AmountRow, LargeAmountRow, useClose, useStayOpen } from 'kovani_mobile_ui';
import { useState } from 'react';
import { formatQtyMilli, formatRupiah } from '../../core/formats.ts';
import { uuidV7 } from '../../core/ids.ts';
import type { ExcessMethod } from '../../pos/order-payment-summary.ts';
import { withTax } from '../../pos/order-payment-summary.ts';
import { OverpaymentChoice, PaymentAdjustmentPanel } from '../../pos/screens/order-payment-choices.tsx';
import { PaymentFoot } from '../../pos/screens/payment-foot.tsx';
import { useAgreedBill } from '../../pos/screens/price-change.tsx';
import { TenderFields } from '../../pos/screens/tender-fields.tsx';
import { useCreditQuestion } from '../../pos/screens/use-credit-question.tsx';
import { emptyPayment, enteredPayment, type PaymentEntry } from '../../pos/tender-entry.ts';
import { call } from '../../screen_pieces/call.ts';
import { SwitchRow } from '../../screen_pieces/fields.tsx';
import {
  completeApproval,
  emptyApproval,
  SupervisorApprovalPanel,
} from '../../screen_pieces/supervisor-approval-panel.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { readings, useRead } from '../../screen_pieces/use-read.ts';
import type { PickupResult } from '../pickup/pick-up-order.ts';
import type { PickupBill, PickupChoices } from '../pickup/pickup-bill.ts';
import { PrepaidChanges } from './prepaid-changes.tsx';
import { useOrderCustomer } from './use-order-customer.tsx';

export interface PickupDone extends PickupResult {
  excessMethod: ExcessMethod;
}

/** Takes what is still to be paid for an order and hands it over. Closes with what came of it. */
export function PickupSheet({ orderId }: { orderId: string }) {
  const [choices, setChoices] = useState<PickupChoices>({ discount: null, useQuota: true });
  const bill = useRead(call.serviceOrders.loadPickupBill, orderId, choices);
  return (
    <>
      <DialogTitle sx={{ pb: 0.5 }}>Ambil & bayar</DialogTitle>
      {bill && (
        <Payment
          orderId={orderId}
          bill={bill}
          choices={choices}
          onChoose={(part) => setChoices((earlier) => ({ ...earlier, ...part }))}
        />
      )}
    </>
  );
}

interface PaymentProps {
  orderId: string;
  bill: PickupBill;
  choices: PickupChoices;
  onChoose: (part: Partial<PickupChoices>) => void;
}

function Payment({ orderId, bill: newest, choices, onChoose }: PaymentProps) {
  const [bill, priceChange] = useAgreedBill(newest, JSON.stringify(newest.choices));
  const close = useClose<PickupDone>();
  const [idempotencyKey] = useState(() => `pickup-${uuidV7()}`);
  const [entry, setEntry] = useState(() => emptyPayment(bill));
  const change = (part: Partial<PaymentEntry>) => setEntry((earlier) => ({ ...earlier, ...part }));
  const [chosenExcess, setExcessMethod] = useState<ExcessMethod | null>(null);

  const name = useOrderCustomer(orderId);
  const nameWhoPaysLater = async () => {
    if (await name?.run()) change({ paysLater: true });
  };
  const { payment, credit } = bill;
  const entered = enteredPayment(bill, entry);
  // Else the large amount above says it.
  const isTotalTold = payment.billedTotal !== bill.total || credit > 0 || payment.hasTax;
  // For this way nobody is asked.
  const freeExcess = bill.isNamed ? 'STORE_CREDIT' : 'TRANSFER';
  const excessMethod = chosenExcess ?? (bill.isNamed || bill.needsApproval.excess ? freeExcess : 'CASH');
  const needsExcessApproval = bill.needsApproval.excess && excessMethod !== freeExcess;
  const needsApproval = bill.needsApproval.discount || needsExcessApproval;
  const points = entered.creditUsed > 0 ? bill.points?.earned : bill.points?.earnedWithoutBalance;
  const askAboutCredit = useCreditQuestion(setEntry);

  const form = useForm({ approval: emptyApproval }, async ({ approval }) => {
    const answered = await askAboutCredit(bill, entry);
    if (!answered) return;
    const { payments, becomesDebt } = enteredPayment(bill, answered);
    const result = await call.serviceOrders.pickUpOrder(orderId, {
      ...choices,
      payments,
      allowPayLater: becomesDebt,
      excessMethod,
      idempotencyKey,
      agreedTotal: bill.total,
      supervisorCredentials: needsApproval ? completeApproval(approval) : null,
    });
    close({ ...result, excessMethod });
  });
  useStayOpen(form.busy);
  const submit = async () => {
    // What was refused may rest on what somebody else has changed since the sheet was opened.
    if (!(await form.submit())) await readings.invalidateQueries();
  };

  return (
    <>
      {/* In sight while somebody types what was handed over. */}
      {(payment.mode !== 'PREPAID' || entered.due > 0) && (
        <Box sx={{ px: 3, pb: 0.5 }}>
          <LargeAmountRow
            label={dueLabel(payment.paidInFull && entered.due > 0, entered.creditUsed > 0)}
            value={entered.due > 0 ? formatRupiah(entered.due) : 'LUNAS'}
            steppedBack={entered.change > 0}
          />
        </Box>
      )}
      <DialogContent ref={form.ref} sx={{ pt: 0 }}>
        {!form.busy && (newest.obstacle ? <Alert severity="warning">{newest.obstacle}</Alert> : priceChange)}
        {bill.refused.length > 0 && (
          <Alert severity="warning" data-testid="pickup-refused">
            {bill.refused.join(' ')} Sudah dikerjakan? Ketuk itemnya di order.
          </Alert>
        )}
        {bill.withoutMechanic.length > 0 && (
          <Alert severity="warning" data-testid="pickup-nobody">
            Mekanik belum diisi: {bill.withoutMechanic.join(', ')}. Isi dulu di order.
          </Alert>
        )}
        {payment.mode === 'PREPAID' ? (
          <PrepaidChanges kind={bill.kind} payment={payment} />
        ) : (
          <Savings bill={bill} useQuota={choices.useQuota} onChange={(useQuota) => onChoose({ useQuota })} />
        )}
        {(payment.mode !== 'PREPAID' || payment.extraLines.length > 0) && (
          <PaymentAdjustmentPanel
            orderKind={bill.kind}
            chosen={choices.discount}
            stored={payment.mode === 'PREPAID' ? null : bill.agreedDiscount}
            discountAmount={payment.manualDiscountAmount}
            freeServiceAmount={payment.freeServiceAmount}
            onChange={(discount) => onChoose({ discount })}
          />
        )}
        {payment.mode !== 'PREPAID' && isTotalTold && (
          <AmountRow label={withTax('Total', payment.hasTax)} value={formatRupiah(payment.billedTotal)} />
        )}
        {payment.depositUsed > 0 && <AmountRow label="DP terpakai" value={`-${formatRupiah(payment.depositUsed)}`} />}
        {credit > 0 && bill.total > 0 && (
          <SwitchRow
            id="pickup-saldo"
            label={`Pakai saldo pelanggan (${formatRupiah(credit)})`}
            hint={entered.creditUsed > 0 ? `Dipakai ${formatRupiah(entered.creditUsed)}` : undefined}
            checked={entry.usesCredit === true}
            onChange={(usesCredit) => change({ usesCredit })}
          />
        )}
        {payment.overpaidAmount > 0 && (
          <OverpaymentChoice
            excess={payment.overpaidAmount}
            isNamed={bill.isNamed}
            chosen={excessMethod}
            onChange={setExcessMethod}
          />
        )}
        {needsApproval && <SupervisorApprovalPanel reason={approvalReason(bill)} form={form} />}
        {entered.due > 0 && (
          <TenderFields
            keys={{ method: 'pickup-method-', amount: 'pickup-amount-', add: 'pickup-tender-add' }}
            addLabel="Tambah cara bayar lain (bayar campur)"
            entry={entry}
            methods={bill.methods}
            due={entered.due}
            isRestOpen={entered.becomesDebt}
            onChange={change}
          />
        )}
        {entered.due > 0 && bill.mayPayLater && (
          <SwitchRow
            label="Sisa jadi piutang (bayar nanti)"
            checked={entry.paysLater}
            onChange={(paysLater) => change({ paysLater })}
          />
        )}
        {entered.due > 0 && bill.couldPayLater && name && (
          <Button startIcon={<PersonAdd />} data-testid="pickup-name" onClick={nameWhoPaysLater}>
            Isi nama pelanggan, supaya sisanya bisa jadi piutang
          </Button>
        )}
        {points ? (
          <AmountRow
            label={bill.points?.tier ? `Poin yang didapat (${bill.points.tier})` : 'Poin yang didapat'}
            value={`+${points} poin`}
          />
        ) : null}
      </DialogContent>
      <PaymentFoot
        payment={entered}
        debtor={bill.debtor}
        debtLeft={bill.debtLeft}
        busy={form.busy}
        isBlocked={newest.obstacle !== null}
        onFinish={submit}
      />
    </>
  );
}

function approvalReason({ needsApproval, isNamed }: PickupBill): string {
  if (needsApproval.discount) return 'Diskon melebihi batas kasir.';
  return isNamed
    ? 'Anda tidak punya hak mengembalikan uang ke pelanggan.'
    : 'DP dibayar lewat transfer / QRIS, jadi tidak bisa langsung kembali tunai.';
}

function dueLabel(hasGrown: boolean, paysWithBalance: boolean): string {
  if (hasGrown) return 'Kurang bayar';
  return paysWithBalance ? 'Sisa dibayar' : 'Harus dibayar';
}

interface SavingsProps {
  bill: PickupBill;
  useQuota: boolean;
  onChange: (useQuota: boolean) => void;
}

/** What packages that the customer has bought pay, and what promotions take off. */
function Savings({ bill: { savings, quotaUnit }, useQuota, onChange }: SavingsProps) {
  if (!savings) return null;
  const { quotaQtyMilli, quotaValue, promoDiscount, promoNames } = savings;
  const used = `${formatQtyMilli(quotaQtyMilli)} ${quotaUnit} · hemat ${formatRupiah(quotaValue)}`;
  return (
    <Box>
      {quotaUnit && (
        <SwitchRow
          label="Pakai kuota paket"
          hint={quotaQtyMilli > 0 ? used : undefined}
          checked={useQuota}
          onChange={onChange}
        />
      )}
      {promoDiscount > 0 && (
        <AmountRow label={`Promo (${promoNames.join(', ')})`} value={`-${formatRupiah(promoDiscount)}`} />
      )}
    </Box>
  );
}
