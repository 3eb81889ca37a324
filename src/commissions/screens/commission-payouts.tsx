import ChevronRight from '@mui/icons-material/ChevronRight';
import Paid from '@mui/icons-material/PaymentsOutlined';
import Print from '@mui/icons-material/PrintOutlined';
import Undo from '@mui/icons-material/Undo';
import TextField from '@mui/material/TextField';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { formatDayMonthTime } from '../../core/dates.ts';
import { formatRupiah } from '../../core/formats.ts';
import { usePrintOrShare } from '../../printing/screens/use-print-or-share.ts';
import { call } from '../../screen_pieces/call.ts';
import { type Choice, ChoiceSheet } from '../../screen_pieces/choice-sheet.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import { ListRow } from '../../screen_pieces/list-row.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { CommissionPayoutRow } from '../payout-list.ts';

type PayoutAction = 'slip' | 'void';

const print: Choice<PayoutAction> = {
  answer: 'slip',
  icon: Print,
  label: 'Cetak / bagikan slip komisi',
  id: 'payout-slip',
};
const takeBack: Choice<PayoutAction> = {
  answer: 'void',
  icon: Undo,
  label: 'Batalkan pembayaran (uang kembali ke akun)',
  id: 'payout-void',
};

/** What was paid, and what can still be done about it. */
export function CommissionPayouts() {
  const { showDialog, showSheet } = useNavigator();
  const payouts = useRead(call.commissions.listCommissionPayouts);
  const slip = usePrintOrShare(call.commissions.loadCommissionSlip);
  const openActions = async ({ id, number, isVoided }: CommissionPayoutRow) => {
    const choices = isVoided ? [print] : [print, takeBack];
    const action = await showSheet<PayoutAction>(<ChoiceSheet title={number} choices={choices} />);
    if (action === 'slip') await slip.run(id);
    if (action === 'void') await showDialog(<PayoutVoidDialog payoutId={id} />);
  };
  return (
    <LongList rows={payouts} idOf={({ id }) => id} empty="Belum ada pembayaran komisi">
      {(payout) => <PayoutRow payout={payout} onClick={() => openActions(payout)} />}
    </LongList>
  );
}

function PayoutRow({ payout, onClick }: { payout: CommissionPayoutRow; onClick: () => void }) {
  const { number, staffName, amount, accountName, paidAt, isVoided, voidReason } = payout;
  const title = `${staffName} · ${formatRupiah(amount)}`;
  const details = [number, formatDayMonthTime(paidAt), `dari ${accountName}`];
  if (isVoided) details.push(['DIBATALKAN', voidReason].filter(Boolean).join(': '));
  return (
    <ListRow
      data-testid={`payout-${number}`}
      icon={<Paid />}
      title={isVoided ? <s>{title}</s> : title}
      details={details.join(' · ')}
      trailing={<ChevronRight />}
      onClick={onClick}
    />
  );
}

function PayoutVoidDialog({ payoutId }: { payoutId: string }) {
  const close = useClose();
  const form = useForm(
    { reason: '' },
    async ({ reason }) => {
      await call.commissions.voidCommissionPayout(payoutId, reason);
      close();
    },
    { savedText: 'Pembayaran komisi dibatalkan' },
  );
  return (
    <FormDialog form={form} title="Batalkan pembayaran komisi" submitLabel="Simpan" submitId="payout-void-save">
      <TextField autoFocus label="Alasan pembatalan" {...form.field('reason')} />
    </FormDialog>
  );
}
