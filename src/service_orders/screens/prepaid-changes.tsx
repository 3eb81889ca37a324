import Typography from '@mui/material/Typography';
import { AmountRow } from 'kovani_mobile_ui';
import { formatQtyMilli, formatRupiah } from '../../core/formats.ts';
import type { ServiceOrderPaymentState } from '../bill/payment-state.ts';

/** What has changed since an order was paid beforehand, as laundries and car washes let their customers do. */
export function PrepaidChanges({ kind, payment }: { kind: string; payment: ServiceOrderPaymentState }) {
  const { paidAmount, reductions, extraLines, extrasAmount, status } = payment;
  const isCarWash = kind === 'CARWASH';
  return (
    <>
      <Typography color="textSecondary">
        Order ini sudah dibayar lunas. Bila {isCarWash ? 'layanan' : 'berat atau layanan'} berubah, selisihnya
        diselesaikan sekarang.
      </Typography>
      <AmountRow label="Sudah dibayar lunas" value={formatRupiah(paidAmount)} />
      {reductions.map(({ saleItemId, name, qtyMilli, amount }) => (
        <AmountRow
          key={saleItemId}
          label={`${name} berkurang ${formatQtyMilli(qtyMilli)}`}
          value={`-${formatRupiah(amount)}`}
        />
      ))}
      {extraLines.length > 0 && (
        <AmountRow
          label={isCarWash ? 'Tambahan (layanan bertambah)' : 'Tambahan (berat / layanan bertambah)'}
          value={`+${formatRupiah(extrasAmount)}`}
        />
      )}
      {status === 'PAID' && <AmountRow label="Tidak ada selisih" value="LUNAS" strong />}
    </>
  );
}
