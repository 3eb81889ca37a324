import Typography from '@mui/material/Typography';
import { call } from '../../screen_pieces/call.ts';
import { PhotoPicture } from '../../screen_pieces/photo-picture.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { PaymentMethod } from '../payment-methods.ts';
import { transferAccountText } from '../transfer-account.ts';

/** What the cashier shows or reads out to a customer who doesn't pay in cash. Takes no room for other ways to pay. */
export const PaymentDestination = ({ method }: { method: PaymentMethod }) =>
  method === 'TRANSFER' || method === 'QRIS_STATIC' ? <Destination method={method} /> : null;

function Destination({ method }: { method: 'TRANSFER' | 'QRIS_STATIC' }) {
  const page = useRead(call.cash.loadPaymentSettings);
  if (!page) return null;
  const { qrisPicture, settings } = page;
  if (method === 'QRIS_STATIC') {
    return qrisPicture && <PhotoPicture photo={qrisPicture} alt="QRIS toko" sx={{ width: 220, mx: 'auto' }} />;
  }
  const accounts = settings.transferAccounts.map(transferAccountText).join('\n');
  return accounts && <Typography sx={{ fontWeight: 600, whiteSpace: 'pre-line' }}>{accounts}</Typography>;
}
