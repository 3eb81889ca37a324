import Checklist from '@mui/icons-material/ChecklistRtl';
import Goods from '@mui/icons-material/Inventory2Outlined';
import Truck from '@mui/icons-material/LocalShippingOutlined';
import Package from '@mui/icons-material/RedeemOutlined';
import IconButton from '@mui/material/IconButton';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { useNavigator } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { StockOpnameScreen } from '../../inventory/screens/stock-opname-screen.tsx';
import { StockTransferListScreen } from '../../inventory/screens/stock-transfer-list-screen.tsx';
import { call } from '../../screen_pieces/call.ts';
import { ChoiceSheet } from '../../screen_pieces/choice-sheet.tsx';
import { ChoiceChip } from '../../screen_pieces/filters.tsx';
import { ListHead, ListScreen, ListSearch } from '../../screen_pieces/list-screen.tsx';
import { useScanner } from '../../screen_pieces/scanner-keys.tsx';
import { useDetail } from '../../screen_pieces/use-detail.tsx';
import { useLongSearch } from '../../screen_pieces/use-long-search.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { InventorySummary } from '../inventory-list.ts';
import { InventoryRows } from './inventory-rows.tsx';
import { ProductEditor } from './product-editor.tsx';
import { StockCardScreen } from './stock-card-screen.tsx';

/** All goods and packages with what lies in the shop, and the stock card of each. */
export function ProductStockScreen() {
  const { push, showSheet } = useNavigator();
  const list = useLongSearch({ search: '', lowStockOnly: false });
  const inventory = useRead(call.catalog.loadInventoryList, list.wanted);
  const detail = useDetail(StockCardScreen, 'Pilih barang di kiri');
  const { search, lowStockOnly } = list.wanted;
  useScanner({
    read: (code) => {
      list.change({ search: code });
      detail.close();
      return null;
    },
  });

  const addProduct = async () => {
    const isPackage = await showSheet<boolean>(newProductQuestion);
    if (isPackage !== undefined) await push(<ProductEditor itemId={null} isPackage={isPackage} />);
  };
  return (
    <ListScreen
      title={inventory?.outletName ? `Stok · ${inventory.outletName}` : 'Sparepart & stok'}
      add={inventory?.mayAddProduct && { label: 'Barang baru', onClick: addProduct }}
      actions={
        <>
          <IconButton aria-label="Stok opname" onClick={() => push(<StockOpnameScreen />)}>
            <Checklist />
          </IconButton>
          {inventory?.canTransferStock && (
            <IconButton aria-label="Transfer stok antar-cabang" onClick={() => push(<StockTransferListScreen />)}>
              <Truck />
            </IconButton>
          )}
        </>
      }
      detail={detail}
      listWidth={400}
    >
      <ListSearch
        hint="Cari nama, SKU, atau barcode"
        value={search}
        onChange={(text) => list.change({ search: text })}
        // What is booked next is meant for the goods in hand, not for those looked at before.
        onEnter={detail.close}
      />
      {inventory && (
        <SummaryLine
          summary={inventory.summary}
          lowStockOnly={lowStockOnly}
          onLowStockOnly={() => list.change({ lowStockOnly: !lowStockOnly })}
        />
      )}
      <InventoryRows inventory={inventory} search={list} detail={detail} />
    </ListScreen>
  );
}

/** True for a package. */
const newProductQuestion = (
  <ChoiceSheet
    title="Barang baru"
    choices={[
      { answer: false, icon: Goods, label: 'Barang', hint: 'Oli, busi, kampas rem… punya stok sendiri' },
      {
        answer: true,
        icon: Package,
        label: 'Paket barang',
        hint: 'Gabungan beberapa barang dengan satu harga; stok diambil dari isinya',
      },
    ]}
  />
);

interface SummaryLineProps {
  summary: InventorySummary;
  lowStockOnly: boolean;
  onLowStockOnly: () => void;
}

/** How all goods stand, whatever the list below is searched for. */
function SummaryLine({ summary, lowStockOnly, onLowStockOnly }: SummaryLineProps) {
  const { lowStockCount, negativeCount, stockValue } = summary;
  return (
    <ListHead>
      <Stack direction="row" useFlexGap sx={{ flexWrap: 'wrap', alignItems: 'center', columnGap: 1.5, rowGap: 0.5 }}>
        <ChoiceChip label={`Stok menipis (${lowStockCount})`} selected={lowStockOnly} onClick={onLowStockOnly} />
        {stockValue !== null && <Typography>Nilai stok {formatRupiah(stockValue)}</Typography>}
        {negativeCount > 0 && <Typography color="error">{negativeCount} barang stoknya minus</Typography>}
      </Stack>
    </ListHead>
  );
}
