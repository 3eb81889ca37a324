import Voucher from '@mui/icons-material/ConfirmationNumberOutlined';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import CardContent from '@mui/material/CardContent';
import ListItem from '@mui/material/ListItem';
import ListItemIcon from '@mui/material/ListItemIcon';
import ListItemText from '@mui/material/ListItemText';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { AmountRow, useNavigator } from 'kovani_mobile_ui';
import { formatDayMonthTime } from '../../core/dates.ts';
import { formatRupiah, groupThousands } from '../../core/formats.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { StatusLabel } from '../../screen_pieces/status-labels.tsx';
import { birthdayText } from '../customer-texts.ts';
import type { CustomerView } from '../customer-view.ts';
import type { MemberPanel } from '../loyalty/member-panel.ts';
import { MemberDialog } from './member-dialog.tsx';
import { PointsHistoryScreen } from './points-history-screen.tsx';
import { RedeemDialog } from './redeem-dialog.tsx';

interface MemberCardProps {
  customer: CustomerView;
  member: MemberPanel;
}

/** How a customer stands in the store's programme, and what can be done with the points. */
export function MemberCard({ customer, member }: MemberCardProps) {
  const { push, showDialog } = useNavigator();
  const mayRedeem = useMay('sales.checkout');
  const { id, memberNo, birthDate } = customer;
  const { tierName, points, pointsValue, vouchers } = member;
  return (
    <Card>
      <CardContent>
        <Stack direction="row" sx={{ alignItems: 'center', gap: 1, mb: 1 }}>
          <Typography component="h2" sx={{ fontWeight: 700 }}>
            Member
          </Typography>
          {tierName && <StatusLabel tone="info">{tierName}</StatusLabel>}
        </Stack>
        {memberNo ? <AmountRow label="No. member" value={memberNo} /> : <NotYetMember customer={customer} />}
        <AmountRow
          label="Poin"
          value={`${groupThousands(points)} poin (senilai ${formatRupiah(pointsValue)})`}
          strong
        />
        {birthDate && <AmountRow label="Ulang tahun" value={birthdayText(birthDate)} />}
        <Box sx={{ display: 'grid', gridTemplateColumns: 'repeat(auto-fit, minmax(8rem, 1fr))', gap: 1, mt: 1 }}>
          <Button
            variant="contained"
            data-testid="member-redeem"
            disabled={points <= 0 || !mayRedeem}
            onClick={() => showDialog(<RedeemDialog customerId={id} />)}
          >
            Tukar poin
          </Button>
          <Button variant="outlined" onClick={() => push(<PointsHistoryScreen customerId={id} />)}>
            Riwayat poin
          </Button>
        </Box>
        {vouchers.length > 0 && <Vouchers vouchers={vouchers} />}
      </CardContent>
    </Card>
  );
}

function NotYetMember({ customer }: { customer: CustomerView }) {
  const { showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  const mayRegister = useMay('customers.manage');
  const register = async () => {
    const memberNo = await showDialog<string>(<MemberDialog customer={customer} />);
    if (memberNo) showMessage(`Nomor member: ${memberNo}`);
  };
  return (
    <Stack direction="row" sx={{ flexWrap: 'wrap', alignItems: 'center', columnGap: 2 }}>
      <Typography color="textSecondary" sx={{ flexGrow: 1 }}>
        Belum punya nomor member
      </Typography>
      {mayRegister && (
        <Button onClick={register} sx={{ ml: -1 }}>
          Jadikan member
        </Button>
      )}
    </Stack>
  );
}

const Vouchers = ({ vouchers }: Pick<MemberPanel, 'vouchers'>) => (
  <>
    <Typography component="h3" sx={{ fontWeight: 600, mt: 2 }}>
      Voucher aktif
    </Typography>
    {vouchers.map(({ code, description, expiresAt }) => (
      <ListItem key={code} component="div" disableGutters disablePadding>
        <ListItemIcon sx={{ minWidth: 40 }}>
          <Voucher />
        </ListItemIcon>
        <ListItemText
          primary={code}
          secondary={[description, expiresAt && `berlaku s.d. ${formatDayMonthTime(expiresAt)}`]
            .filter(Boolean)
            .join(' · ')}
        />
      </ListItem>
    ))}
  </>
);
