/*
 * Lays out the payment state of a service order as a card with a badge, rows of amounts and an
 * optional note. The wording and the figures come from the helpers in order-payment-summary, so a
 * change to what is shown belongs there. The order's kind and status are needed for the note
 * alone; the rest follows from the payment.
 */
import Verified from '@mui/icons-material/Verified';
import Card from '@mui/material/Card';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { AmountRow } from 'kovani_mobile_ui';
import type { Row } from '../../core/schema/contract.ts';
import { StatusLabel } from '../../screen_pieces/status-labels.tsx';
import {
  type OrderPaymentSummary,
  orderDifferenceNote,
  orderPaymentRows,
  paymentBadge,
} from '../order-payment-summary.ts';

export function PaymentStatusBadge({ payment }: { payment: OrderPaymentSummary }) {
  // Null when there is no state to show, and then nothing is rendered. The tick goes with the tone
  // "success" and not with a certain text.
  const badge = paymentBadge(payment);
  return (
    badge && (
      <StatusLabel tone={badge.tone} bold>
        {badge.tone === 'success' && <Verified />}
        {badge.text}
      </StatusLabel>
    )
  );
}

interface OrderPaymentPanelProps {
  order: Pick<Row<'service_orders'>, 'kind' | 'status'>;
  payment: OrderPaymentSummary;
}

/** The money side of a service order. */
export function OrderPaymentPanel({ order, payment }: OrderPaymentPanelProps) {
  const note = orderDifferenceNote(order, payment);
  // Either rows or a badge are enough to show the card; it disappears only when both are missing.
  // A note alone does not bring it up.
  const rows = orderPaymentRows(payment);
  // Nothing is billed yet, or ever, as under warranty.
  if (rows.length === 0 && paymentBadge(payment) === null) return null;
  return (
    <Card data-testid="payment-panel" sx={{ p: 2 }}>
      <Stack
        direction="row"
        useFlexGap
        sx={{ alignItems: 'center', justifyContent: 'space-between', flexWrap: 'wrap', gap: 1, mb: 0.5 }}
      >
        <Typography component="h2" sx={{ fontWeight: 700 }}>
          Pembayaran
        </Typography>
        <PaymentStatusBadge payment={payment} />
      </Stack>
      {rows.map((row, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: two lines of an order may read the same
        <AmountRow key={index} {...row} />
      ))}
      {note && (
        <Typography variant="body2" color="textSecondary" sx={{ mt: 0.5 }}>
          {note}
        </Typography>
      )}
    </Card>
  );
}
