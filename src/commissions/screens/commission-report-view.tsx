import Box from '@mui/material/Box';
import Typography from '@mui/material/Typography';
import { AmountRow, LargeAmountRow, useNavigator } from 'kovani_mobile_ui';
import { formatQtyMilli, formatRupiah } from '../../core/formats.ts';
import type { PeriodSelection } from '../../core/periods.ts';
import { call } from '../../screen_pieces/call.ts';
import { ListRow } from '../../screen_pieces/list-row.tsx';
import { ListHead } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { PeriodPicker } from '../../screen_pieces/period-picker.tsx';
import { PersonAvatar } from '../../screen_pieces/person-avatar.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { StaffCommissionSummary } from '../commission-report.ts';
import { StaffCommissionDetailScreen } from './staff-commission-detail-screen.tsx';

interface CommissionReportViewProps {
  period: PeriodSelection;
  onPeriodChanged: (period: PeriodSelection) => void;
}

/** Who earned what in a period, and who still waits for it. */
export function CommissionReportView({ period, onPeriodChanged }: CommissionReportViewProps) {
  const { push } = useNavigator();
  const report = useRead(call.commissions.loadCommissionReport, period);
  const open = ({ staffUserId, name }: StaffCommissionSummary) =>
    push(<StaffCommissionDetailScreen staffUserId={staffUserId} staffName={name} period={period} />);
  return (
    <>
      <ListHead>
        <PeriodPicker period={period} onChanged={onPeriodChanged} />
        {report && (
          <div>
            <AmountRow label="Omzet layanan (bersih)" value={formatRupiah(report.totalBase)} />
            <LargeAmountRow id="commission-total" label="Total komisi" value={formatRupiah(report.totalCommission)} />
            <Typography variant="body2" color="textSecondary">
              Komisi dihitung saat kendaraan diambil.
            </Typography>
          </div>
        )}
      </ListHead>
      <LongList
        rows={report?.summaries}
        idOf={({ staffUserId }) => staffUserId}
        empty="Belum ada komisi di periode ini. Pilih mekanik di setiap layanan order supaya komisinya terhitung."
      >
        {(summary) => <StaffRow summary={summary} onClick={() => open(summary)} />}
      </LongList>
    </>
  );
}

function StaffRow({ summary, onClick }: { summary: StaffCommissionSummary; onClick: () => void }) {
  const { name, qtyMilli, baseTotal, commissionTotal, paid, payouts, due, isSettled, repeated } = summary;
  const doubled = repeated.length > 0 && `dibayar dua kali: ${repeated.join(', ')}`;
  const details = [
    `${formatQtyMilli(qtyMilli)} item`,
    `omzet ${formatRupiah(baseTotal)}`,
    paid > 0 && `dibayar ${formatRupiah(paid)}`,
    doubled,
  ];
  return (
    <ListRow
      data-testid={`commission-${name}`}
      icon={<PersonAvatar name={name} />}
      title={name}
      details={details.filter(Boolean).join(' · ')}
      alert={doubled}
      amount={formatRupiah(commissionTotal)}
      state={
        <Box component="span" sx={{ color: isSettled ? 'success.main' : undefined }}>
          {isSettled && 'Sudah dibayar'}
          {!isSettled && (payouts.length > 0 ? `Sebagian\nsisa ${formatRupiah(due)}` : 'Belum dibayar')}
        </Box>
      }
      onClick={onClick}
    />
  );
}
