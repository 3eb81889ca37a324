import TextField from '@mui/material/TextField';
import Typography from '@mui/material/Typography';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { isWalkInCustomer } from '../../core/config/walk-in-customer.ts';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { SwitchRow } from '../../screen_pieces/fields.tsx';
import { FormDialog } from '../../screen_pieces/form-dialog.tsx';
import {
  completeApproval,
  emptyApproval,
  SupervisorApprovalPanel,
} from '../../screen_pieces/supervisor-approval-panel.tsx';
import { ToggleChoice } from '../../screen_pieces/toggle-choice.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { type DepositMethod, depositMethods } from '../intake-form.ts';
import type { ServiceOrderView } from '../order-view.ts';
import { useNewestOrder } from './use-newest-order.ts';

/** Ends an order that nobody will finish, and says what becomes of its deposit. */
export function CancelOrderDialog({ order }: { order: ServiceOrderView }) {
  const close = useClose();
  const { showDialog } = useNavigator();
  const { id, customerId, money, estimate, mayCancelAlone } = useNewestOrder(order);
  const deposit = money?.deposit ?? 0;
  // Also what was refused since: the supplier doesn't know.
  const ordered = estimate.lines.filter(({ line }) => line.supplier_id !== null && line.part_arrived_at === null);
  // A balance without a name would be nobody's.
  const mustRefund = isWalkInCustomer(customerId);
  const known = { reason: '', refunds: mustRefund, method: 'CASH' as DepositMethod, approval: emptyApproval };
  const form = useForm(known, async ({ reason, refunds, method, approval }) => {
    if (deposit > 0 && !refunds && (await showDialog<boolean>(<IsKept deposit={deposit} />)) !== false) return;
    await call.workshop.cancelWorkshopOrder(id, {
      reason,
      refundMethod: refunds ? method : null,
      deposit,
      approval: mayCancelAlone ? null : completeApproval(approval),
    });
    close();
  });
  const { refunds } = form.values;
  const depositText = refunds ? 'Batalkan, DP dikembalikan' : 'Batalkan, DP jadi saldo';
  return (
    <FormDialog
      form={form}
      title="Batalkan order?"
      submitLabel={deposit > 0 ? depositText : 'Batalkan order'}
      submitId="cancel-confirm"
      cancelLabel="Kembali"
      isDangerous
    >
      <TextField
        label="Alasan"
        autoFocus
        {...form.field('reason')}
        slotProps={{ htmlInput: { autoCapitalize: 'sentences', 'data-testid': 'cancel-reason' } }}
      />
      {ordered.length > 0 && (
        <Typography>
          Sudah dipesan: {ordered.map(({ line }) => line.description).join(', ')}. Kabari supplier.
        </Typography>
      )}
      {deposit > 0 && (
        <SwitchRow
          id="cancel-refund"
          label={`Kembalikan DP ${formatRupiah(deposit)}`}
          checked={refunds}
          disabled={mustRefund}
          onChange={(isOn) => form.change({ refunds: isOn })}
        />
      )}
      {deposit > 0 && refunds && <ToggleChoice options={depositMethods} {...form.choice('method')} />}
      {!mayCancelAlone && <SupervisorApprovalPanel reason="Anda tidak punya hak membatalkan order." form={form} />}
    </FormDialog>
  );
}

/** Who hands the money back all the same would give it away: nothing takes it out of a balance again. */
const IsKept = ({ deposit }: { deposit: number }) => (
  <ConfirmDialog
    title={`DP ${formatRupiah(deposit)} tidak dikembalikan?`}
    text="Uangnya tetap di toko, jadi saldo pelanggan."
    cancelLabel="Ya, jadi saldo"
    confirmLabel="Periksa lagi"
    ids={{ cancel: 'cancel-keeps-deposit' }}
  />
);
