/*
 * Lets the user choose which goods of a sale come back, how the money is returned and why, and
 * then saves the return. The chosen quantities live in the state of the screen and are an argument
 * of the read that supplies the form, so the amounts shown come from that read and not from sums
 * made here. Method, reason and approval live in the form. Saving first runs the cash check where
 * money leaves a drawer, then validates, sends the return and closes the screen with its result.
 */
import Return from '@mui/icons-material/AssignmentReturnOutlined';
import Alert from '@mui/material/Alert';
import Box from '@mui/material/Box';
import Divider from '@mui/material/Divider';
import Stack from '@mui/material/Stack';
import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import {
  AmountRow,
  MaxWidthContainer,
  MinHeightScroll,
  Screen,
  SectionHeader,
  useClose,
  useWideLayout,
} from 'kovani_mobile_ui';
import { useState } from 'react';
import { paymentMethodLabel } from '../../cash/payment-methods.ts';
import { useCashCheck } from '../../cash/screens/use-cash-check.tsx';
import { formatDayMonthTime } from '../../core/dates.ts';
import { validationError } from '../../core/errors.ts';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { CardList } from '../../screen_pieces/list-row.tsx';
import { SaveButton } from '../../screen_pieces/save-button.tsx';
import {
  completeApproval,
  emptyApproval,
  SupervisorApprovalPanel,
} from '../../screen_pieces/supervisor-approval-panel.tsx';
import { ToggleChoice } from '../../screen_pieces/toggle-choice.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { useUnsavedCheck } from '../../screen_pieces/use-unsaved-check.tsx';
import { isReasonGiven } from '../correction-reason.ts';
import type { RefundForm } from '../refund-form.ts';
import type { RefundMethod, RefundResult } from '../refund-sale.ts';
import type { ReturnLine } from '../sale-return-check.ts';
import { RefundLineCard } from './refund-line-card.tsx';

interface RefundScreenProps {
  saleId: string;
}

/** Takes goods of a sale back, and closes with the return once it is saved. */
export function RefundScreen({ saleId }: RefundScreenProps) {
  const close = useClose<RefundResult>();
  const isWide = useWideLayout();
  // One key as long as the screen is open: however often it is sent, it makes one return.
  const [idempotencyKey] = useState(() => `refund-${crypto.randomUUID()}`);
  // By sale line, in the order in which they were first touched.
  const [choices, setChoices] = useState<Readonly<Record<string, ReturnLine>>>({});
  // A line set back to 0 stays in choices, which keeps its restock setting, but it is left out
  // here and so is neither previewed nor sent.
  const items = Object.values(choices).filter(({ qtyMilli }) => qtyMilli > 0);
  // The items are part of the request because the preview depends on them. Before the first choice
  // the list is empty, and the read still supplies the lines to choose from.
  const sale = useRead(call.sales.loadRefundForm, saleId, items);
  // Who may do this alone mostly has no drawer: the cash is in that of a cashier.
  const ensureCanPayCash = useCashCheck(
    sale?.needsApproval ? undefined : 'Uangnya dari laci kasir? Biar kasir yang menyimpan retur ini, dengan PIN Anda.',
  );

  // The method comes from the sale's usualMethod, with CASH in its place until the sale is read:
  // the hooks below need a value on the first render too.
  const known = { method: sale?.usualMethod ?? 'CASH', reason: '', approval: emptyApproval };
  const form = useForm(known, async ({ method, reason, approval }) => {
    // The reason is checked before the approval is completed and before anything is sent. The
    // error names the field by the same key with which the text field is bound to the form.
    if (!isReasonGiven(reason)) throw validationError('Isi alasan retur (minimal 3 huruf)', 'reason');
    // Credentials are completed only where the sale needs approval, the same condition that shows
    // the panel; otherwise null is sent.
    const supervisorCredentials = sale?.needsApproval ? completeApproval(approval) : null;
    // The screen closes only after the call succeeds. When it fails, the choices and the key are
    // still there, so another try sends the same return under the same key.
    close(await call.sales.refundSale({ saleId, items, method, reason, idempotencyKey, supervisorCredentials }));
  });
  const { busy } = form;
  // Chosen goods count as unsaved work. Once the quantities are all back at 0, there is nothing
  // left to warn about on their account.
  useUnsavedCheck({ busy, isChanged: items.length > 0 });
  // The hooks stand above this return, for React needs the same ones in the same order on each
  // render, with or without a sale.
  if (!sale) return <Screen title="Retur" />;

  const { number, lines, openDebt, needsApproval, preview } = sale;
  const { method } = form.values;
  const submit = async () => {
    // Cash leaves the drawer only when something remains after the debt is reduced. If a return of
    // 50,000 goes entirely against the debt, refundedAmount is 0 and the cash check is skipped,
    // even with CASH chosen. A preview with a problem has no total and does not count as paying
    // cash.
    const paysCash = method === 'CASH' && 'total' in preview && preview.refundedAmount > 0;
    // Other methods go straight to the form. With cash, a negative answer from the check ends
    // here, and nothing is submitted.
    if (!paysCash || (await ensureCanPayCash())) await form.submit();
  };
  return (
    <Screen title={`Retur ${number}`} fixed>
      <MinHeightScroll minHeight={360}>
        <Stack
          direction={isWide ? 'row' : 'column'}
          divider={<Divider flexItem orientation={isWide ? 'vertical' : 'horizontal'} />}
          sx={{ flexGrow: 1, minHeight: 0 }}
        >
          <Box ref={form.ref} sx={{ flexGrow: 1, minWidth: 0, minHeight: 0, overflowY: 'auto' }}>
            <MaxWidthContainer>
              <SaleFigures sale={sale} />
              <SectionHeader title="Barang yang dikembalikan" />
              <CardList gap={1}>
                {lines.map((line) => {
                  // An untouched line has no entry in choices, so it gets a quantity of 0 with
                  // restock switched on. The entry is made at the first change.
                  const chosen = choices[line.saleItemId] ?? {
                    saleItemId: line.saleItemId,
                    qtyMilli: 0,
                    restock: true,
                  };
                  // The part reported by the card is laid over the full choice. With restock off,
                  // a change to a quantity of 2000 keeps it off, and the first change of a line
                  // also stores its saleItemId, which the items need when they are sent.
                  return (
                    <RefundLineCard
                      key={line.saleItemId}
                      line={line}
                      chosen={chosen}
                      onChange={(part) => setChoices({ ...choices, [line.saleItemId]: { ...chosen, ...part } })}
                    />
                  );
                })}
              </CardList>
              <SectionHeader title="Uang dikembalikan lewat" />
              <MethodChoice
                method={method}
                customerName={sale.customerName}
                hasOwnShift={sale.hasOwnShift}
                onChange={(chosen) => form.change({ method: chosen })}
              />
              {sale.couldBecomeDebt && (
                <Alert severity="info" sx={{ mt: 2 }}>
                  Transfernya tidak pernah masuk? Setelah retur, jual lagi dengan "Sisa jadi piutang", supaya tetap
                  tertagih.
                </Alert>
              )}
              {openDebt > 0 && (
                <Alert severity="info" sx={{ mt: 2 }}>
                  Transaksi ini masih punya piutang {formatRupiah(openDebt)}: nilai retur memotong piutang lebih dulu,
                  hanya kelebihannya yang dikembalikan.
                </Alert>
              )}
              <TextField
                label="Alasan retur"
                placeholder="mis. kemasan bocor"
                {...form.field('reason')}
                slotProps={{ htmlInput: { autoCapitalize: 'sentences' } }}
                sx={{ mt: 2 }}
              />
              {needsApproval && <SupervisorApprovalPanel reason="Anda tidak punya hak batal/retur." form={form} />}
            </MaxWidthContainer>
          </Box>
          <Stack
            sx={{
              width: isWide ? 380 : '100%',
              flexShrink: 0,
              p: 2,
              justifyContent: 'flex-end',
              bgcolor: 'background.paper',
            }}
          >
            <PreviewFigures preview={preview} isEmpty={items.length === 0} method={method} />
            <SaveButton
              fullWidth
              size="large"
              startIcon={<Return />}
              busy={busy}
              disabled={'problem' in preview || items.length === 0}
              onClick={submit}
              sx={{ minHeight: 52, mt: 1 }}
            >
              Simpan retur
            </SaveButton>
          </Stack>
        </Stack>
      </MinHeightScroll>
    </Screen>
  );
}

function SaleFigures({ sale }: { sale: RefundForm }) {
  // The customer name may be null; the filter drops it before joining, so no separator is left
  // hanging at the end.
  const { number, at, customerName, grandTotal, refundedTotal } = sale;
  return (
    <>
      <Typography>{[number, formatDayMonthTime(at), customerName].filter(Boolean).join(' · ')}</Typography>
      <Typography color="textSecondary">
        Total {formatRupiah(grandTotal)}
        {refundedTotal > 0 && ` · sudah diretur ${formatRupiah(refundedTotal)}`}
      </Typography>
    </>
  );
}

interface MethodChoiceProps {
  method: RefundMethod;
  /**
   * Null when the sale names no customer, and then store credit is not offered.
   */
  customerName: string | null;
  hasOwnShift: boolean;
  onChange: (method: RefundMethod) => void;
}

function MethodChoice({ method, customerName, hasOwnShift, onChange }: MethodChoiceProps) {
  // The texts are built for all three methods on each render, but only that of the current one is
  // shown. The one for store credit needs a customer name to read well.
  const explanation: Record<RefundMethod, string> = {
    CASH: `Diambil dari laci kas${hasOwnShift ? ' shift Anda' : ''}.`,
    TRANSFER: 'Dicatat keluar dari rekening bank toko.',
    STORE_CREDIT: `Ditambahkan ke saldo ${customerName} untuk belanja berikutnya.`,
  };
  // Spreading false adds no key, so without a customer the options are just Tunai and Transfer.
  return (
    <>
      <ToggleChoice<RefundMethod>
        options={{ CASH: 'Tunai', TRANSFER: 'Transfer', ...(customerName !== null && { STORE_CREDIT: 'Saldo' }) }}
        value={method}
        onChange={onChange}
      />
      <Typography variant="body2" color="textSecondary" sx={{ mt: 1 }}>
        {explanation[method]}
      </Typography>
    </>
  );
}

interface PreviewFiguresProps {
  /**
   * Holds either a problem, as text to show, or the amounts of the return; the in checks tell the
   * two apart.
   */
  preview: RefundForm['preview'];
  /** Nothing is chosen yet. */
  isEmpty: boolean;
  method: RefundMethod;
}

function PreviewFigures({ preview, isEmpty, method }: PreviewFiguresProps) {
  // This comes first for two reasons: a problem must be seen before the hint to choose goods, and
  // after it the type is known to hold the amounts that are read below.
  if ('problem' in preview) return <Typography color="error">{preview.problem}</Typography>;
  if (isEmpty) {
    return <Typography color="textSecondary">Pilih barang & jumlah yang dikembalikan dengan tombol +.</Typography>;
  }
  // The total is always shown here, its two parts only above 0. On a sale with an open debt of
  // 20,000, a return of 50,000 reduces the debt by 20,000 and leaves 30,000 to give back, so all
  // three rows appear.
  const { total, receivableCredit, refundedAmount } = preview;
  return (
    <>
      <AmountRow label="Total retur" value={formatRupiah(total)} strong />
      {receivableCredit > 0 && <AmountRow label="Memotong piutang" value={formatRupiah(receivableCredit)} />}
      {refundedAmount > 0 && (
        <AmountRow label={`Dikembalikan (${paymentMethodLabel(method)})`} value={formatRupiah(refundedAmount)} />
      )}
    </>
  );
}
