import ChevronRight from '@mui/icons-material/ChevronRight';
import Goods from '@mui/icons-material/Inventory2Outlined';
import Truck from '@mui/icons-material/LocalShippingOutlined';
import QrCodeScanner from '@mui/icons-material/QrCodeScanner';
import Search from '@mui/icons-material/Search';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import Typography from '@mui/material/Typography';
import { SectionHeader } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { ListRow, pageWideLists } from '../../screen_pieces/list-row.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { useScanner } from '../../screen_pieces/scanner-keys.tsx';
import type { GoodsReceiptCosting } from '../goods-receipt-costs.ts';
import type { FormSupplier, GoodsReceiptForm } from '../goods-receipt-form.ts';
import { lineAmount, lineDetails } from '../goods-receipt-line.ts';
import { ReceiptLotFields } from './receipt-lot-fields.tsx';
import type { ReceiptGoods as ReceiptGoodsActions } from './use-receipt-goods.tsx';

interface ReceiptGoodsProps {
  form: Pick<GoodsReceiptForm, 'supplier' | 'lines'>;
  /** Null while the costs can't be told. */
  costing: GoodsReceiptCosting | null;
  goods: ReceiptGoodsActions;
}

/** Who brought what. */
export function ReceiptGoods({ form: { supplier, lines }, costing, goods }: ReceiptGoodsProps) {
  const rows = lines.map((line, index) => ({ line, index }));
  useScanner({ read: goods.takeCode });
  return (
    <>
      <Card>
        <ListRow
          icon={<Truck />}
          title={supplier?.name ?? 'Pilih supplier'}
          details={supplier ? supplierDetails(supplier) : 'Wajib. Bisa tambah supplier baru di daftar.'}
          amount={<ChevronRight />}
          divider={false}
          data-testid="gr-supplier"
          sx={{ gap: 1, color: supplier ? undefined : 'secondary.main' }}
          onClick={goods.chooseSupplier}
        />
      </Card>
      <section>
        <SectionHeader title={`Barang (${lines.length})`} />
        {lines.length === 0 && (
          <Typography color="textSecondary" sx={{ mb: 1 }}>
            Belum ada barang. Cari atau scan barang yang datang.
          </Typography>
        )}
        <Box sx={{ mx: -2, ...pageWideLists }}>
          <LongList rows={rows} idOf={({ index }) => String(index)}>
            {({ line, index }) => (
              <>
                <ListRow
                  icon={<Goods />}
                  title={line.label}
                  details={lineDetails(line, costing?.lines[index])}
                  amount={formatRupiah(lineAmount(line))}
                  data-testid={`gr-line-${index}`}
                  onClick={() => goods.editLine(index)}
                />
                {line.trackLot && (
                  <ReceiptLotFields line={line} index={index} onChange={(part) => goods.changeLine(index, part)} />
                )}
              </>
            )}
          </LongList>
        </Box>
        {/* However long the delivery is, the next goods are one tap away. */}
        <Box
          sx={{
            position: 'sticky',
            bottom: 0,
            zIndex: 1,
            display: 'grid',
            gridTemplateColumns: 'repeat(auto-fit, minmax(min(100%, 8.5rem), 1fr))',
            gap: 1,
            py: 1,
            bgcolor: 'background.default',
            '& > *': { px: 1 },
          }}
        >
          <Button variant="outlined" startIcon={<Search />} data-testid="gr-add-item" onClick={goods.pick}>
            Cari barang
          </Button>
          <Button variant="outlined" startIcon={<QrCodeScanner />} data-testid="gr-scan" onClick={goods.scan}>
            Scan barcode
          </Button>
        </Box>
      </section>
    </>
  );
}

const supplierDetails = ({ code, paymentTermDays }: FormSupplier): string =>
  [code, paymentTermDays > 0 ? `tempo ${paymentTermDays} hari` : 'tanpa tempo'].filter(Boolean).join(' · ');
