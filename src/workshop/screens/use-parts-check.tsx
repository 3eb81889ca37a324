import Build from '@mui/icons-material/BuildOutlined';
import Parcel from '@mui/icons-material/Inventory2Outlined';
import Later from '@mui/icons-material/LocalShippingOutlined';
import Typography from '@mui/material/Typography';
import { useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { type Choice, ChoiceSheet } from '../../screen_pieces/choice-sheet.tsx';

type WhereParts = 'fitted' | 'later' | 'wait';

const fitted: Choice<WhereParts> = { answer: 'fitted', icon: Build, label: 'Sudah dipasang', id: 'parts-fitted' };
const wait: Choice<WhereParts> = { answer: 'wait', icon: Parcel, label: 'Tunggu part', id: 'parts-wait' };
const later: Choice<WhereParts> = {
  answer: 'later',
  icon: Later,
  label: 'Menyusul, kendaraan bisa diambil',
  hint: 'Part tetap di "Part dipesan", dan pelanggan dikabari saat datang',
  id: 'parts-later',
};

/** Before an order is ready, and before it is fetched: false while it waits for a part, unless the user knows better. */
export function usePartsCheck(): (orderId: string) => Promise<boolean> {
  const { showSheet } = useNavigator();
  return async (orderId) => {
    const parts = await call.workshop.missingParts(orderId);
    if (parts.length === 0) return true;
    const lineIds = parts.flatMap(({ lineId }) => lineId ?? []);
    const answer = await showSheet<WhereParts>(
      <ChoiceSheet
        title={
          <>
            Part belum datang
            <Typography data-testid="missing-parts" sx={{ whiteSpace: 'pre-line' }}>
              {parts.map(({ name }) => name).join('\n')}
            </Typography>
            {lineIds.length > 0 && (
              <Typography variant="body2" color="textSecondary">
                Part pesanan yang tidak jadi dipasang tetap ditagih, kecuali ditolak atau dihapus dulu dari order.
              </Typography>
            )}
          </>
        }
        choices={lineIds.length > 0 ? [fitted, later, wait] : [fitted, wait]}
      />,
    );
    if (answer === 'fitted' && lineIds.length > 0) await call.workshop.markPartsFitted(orderId, lineIds);
    return answer === 'fitted' || answer === 'later';
  };
}
