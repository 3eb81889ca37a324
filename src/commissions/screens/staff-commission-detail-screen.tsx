import Payments from '@mui/icons-material/PaymentsOutlined';
import Print from '@mui/icons-material/PrintOutlined';
import Alert from '@mui/material/Alert';
import Button from '@mui/material/Button';
import ListItem from '@mui/material/ListItem';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { AmountRow, LargeAmountRow, MaxWidthContainer, Screen, useNavigator } from 'kovani_mobile_ui';
import { formatDayMonthTime } from '../../core/dates.ts';
import { formatQtyMilli, formatRupiah } from '../../core/formats.ts';
import { type PeriodSelection, periodLabel } from '../../core/periods.ts';
import { usePrintOrShare } from '../../printing/screens/use-print-or-share.ts';
import { call } from '../../screen_pieces/call.ts';
import { ListRow, RowList, TextAndAmount } from '../../screen_pieces/list-row.tsx';
import { ListHead, ListScreen } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { useLongSearch } from '../../screen_pieces/use-long-search.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { CommissionLine } from '../commission-lines.ts';
import type { StaffCommission } from '../staff-commission.ts';
import { CommissionPayDialog } from './commission-pay-dialog.tsx';

interface StaffCommissionDetailScreenProps {
  staffUserId: string;
  staffName: string;
  period: PeriodSelection;
}

/** What one person earned, line by line, and the way to pay it. */
export function StaffCommissionDetailScreen({ staffUserId, staffName, period }: StaffCommissionDetailScreenProps) {
  const { push, showDialog } = useNavigator();
  const list = useLongSearch({ staffUserId, period });
  const earned = useRead(call.commissions.loadStaffCommission, list.wanted);
  const slip = usePrintOrShare(call.commissions.loadCommissionSlip);
  const pay = async (commission: StaffCommission) => {
    const payoutId = await showDialog<string>(
      <CommissionPayDialog staffUserId={staffUserId} staffName={staffName} commission={commission} />,
    );
    if (payoutId) await slip.run(payoutId);
  };
  const title = `Komisi ${staffName}`;
  if (!earned) return <Screen title={title} />;
  const { lines, lineCount, earlier, payouts, repeated } = earned;
  return (
    <ListScreen title={title} footer={<Total commission={earned} onPay={() => pay(earned)} />}>
      <ListHead>
        <AmountRow label={periodLabel(period)} value={`${lineCount} layanan`} />
        {earlier && (
          <Button
            variant="outlined"
            data-testid="commission-earlier"
            onClick={() =>
              push(
                <StaffCommissionDetailScreen staffUserId={staffUserId} staffName={staffName} period={earlier.period} />,
              )
            }
          >
            Komisi sebelumnya {formatRupiah(earlier.due)} belum dibayar
          </Button>
        )}
        {repeated.length > 0 && (
          <Alert severity="error">
            Pekerjaan yang sama dibayar dua kali: {repeated.join(', ')}. Bila uangnya memang diserahkan dua kali, minta
            kembali. Lalu batalkan salah satunya di tab Pembayaran.
          </Alert>
        )}
      </ListHead>
      <LongList rows={lines} idOf={({ id }) => id} search={list}>
        {(line) => <WorkRow line={line} />}
      </LongList>
      <RowList>
        {payouts.map(({ id, number, amount }) => (
          <ListRow
            key={id}
            icon={<Print />}
            title={`Slip ${number}`}
            details="Cetak / bagikan"
            amount={formatRupiah(amount)}
            disabled={slip.busy}
            onClick={() => slip.run(id)}
          />
        ))}
      </RowList>
    </ListScreen>
  );
}

function WorkRow({ line }: { line: CommissionLine }) {
  const { itemName, saleNumber, saleAt, base, refundedQtyMilli, ruleText, commission } = line;
  const details = [
    saleNumber,
    formatDayMonthTime(saleAt),
    `nilai ${formatRupiah(base)}`,
    refundedQtyMilli > 0 && `retur ${formatQtyMilli(refundedQtyMilli)}`,
    ruleText ?? 'tanpa aturan',
  ];
  return (
    <ListItem component="div" divider>
      <TextAndAmount amount={formatRupiah(commission)}>
        <ListItemText primary={itemName} secondary={details.filter(Boolean).join(' · ')} />
      </TextAndAmount>
    </ListItem>
  );
}

/** Stays in sight below the work of a whole month. */
function Total({ commission, onPay }: { commission: StaffCommission; onPay: () => void }) {
  const { total, paid, due, isSettled } = commission;
  return (
    <MaxWidthContainer maxWidth={840}>
      <LargeAmountRow id="commission-earned" label="Total komisi" value={formatRupiah(total)} />
      {paid > 0 && (
        <AmountRow label={isSettled ? 'Sudah dibayar' : 'Sebagian sudah dibayar'} value={formatRupiah(paid)} />
      )}
      {paid > 0 && paid + due < total && (
        <Typography variant="body2" color="textSecondary">
          Yang sudah dibayar tetap dengan tarif waktu itu.
        </Typography>
      )}
      <Button
        fullWidth
        variant="contained"
        size="large"
        startIcon={<Payments />}
        data-testid="commission-pay"
        disabled={due < 1}
        onClick={onPay}
        sx={{ mt: 1 }}
      >
        {isSettled ? 'Komisi periode ini sudah dibayar' : `Bayar komisi ${formatRupiah(due)}`}
      </Button>
    </MaxWidthContainer>
  );
}
