import Voided from '@mui/icons-material/Block';
import Receipt from '@mui/icons-material/ReceiptLongOutlined';
import Card from '@mui/material/Card';
import Typography from '@mui/material/Typography';
import { AmountRow, SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { shortDateText } from '../../core/dates.ts';
import { formatRupiah, groupThousands } from '../../core/formats.ts';
import { SaleDetailPanel } from '../../sales/screens/sale-detail-panel.tsx';
import { ListRow, RowList } from '../../screen_pieces/list-row.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { purchaseDetails } from '../customer-texts.ts';
import type { PurchaseHistory } from '../purchase-history.ts';

export function CustomerPurchases({ history: { count, total, lastAt, sales } }: { history: PurchaseHistory }) {
  const { push } = useNavigator();
  const mayOpenSales = useMay('sales.view');
  return (
    <div>
      <SectionHeader title={`Riwayat belanja (${groupThousands(count)})`} />
      <Card sx={{ px: 2, py: 1, mb: 1 }}>
        <AmountRow label="Total belanja (setelah retur)" value={formatRupiah(total)} strong />
        {lastAt && <AmountRow label="Terakhir belanja" value={shortDateText(new Date(lastAt))} />}
        {sales.length === 0 && <Typography color="textSecondary">Belum ada transaksi</Typography>}
      </Card>
      <RowList>
        {sales.map((sale) => (
          <ListRow
            key={sale.id}
            data-testid={`customer-sale-${sale.id}`}
            icon={sale.isVoided ? <Voided color="error" /> : <Receipt />}
            title={sale.number}
            details={purchaseDetails(sale)}
            amount={sale.isVoided ? <s>{formatRupiah(sale.grandTotal)}</s> : formatRupiah(sale.grandTotal)}
            disabled={!mayOpenSales}
            onClick={() => push(<SaleDetailPanel id={sale.id} />)}
            sx={{ '&.Mui-disabled': { opacity: 1 } }}
          />
        ))}
      </RowList>
    </div>
  );
}
