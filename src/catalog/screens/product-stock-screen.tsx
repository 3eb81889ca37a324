import Add from '@mui/icons-material/Add';
import Goods from '@mui/icons-material/Inventory2Outlined';
import Package from '@mui/icons-material/RedeemOutlined';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Fab from '@mui/material/Fab';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { MinHeightScroll, Screen, TwoPaneLayout, useNavigator, useWideLayout, useWindowSize } from 'kovani_mobile_ui';
import { useState } from 'react';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../core/screens/call.ts';
import { ChoiceSheet } from '../../core/screens/choice-sheet.tsx';
import { ChoiceChip } from '../../core/screens/filters.tsx';
import { SearchField } from '../../core/screens/search-field.tsx';
import { useLongSearch } from '../../core/screens/use-long-search.ts';
import { useRead } from '../../core/screens/use-read.ts';
import type { InventorySummary } from '../inventory-list.ts';
import { InventoryRows } from './inventory-rows.tsx';
import { ProductEditor } from './product-editor.tsx';
import { StockCardPane } from './stock-card-screen.tsx';

/** All goods and packages with what lies in the shop. On a tablet the stock card stands beside the list. */
export function ProductStockScreen() {
  const { push, showSheet } = useNavigator();
  const isWide = useWideLayout();
  const { height } = useWindowSize();
  const { wanted, change, readMore } = useLongSearch({ search: '', lowStockOnly: false });
  const [selectedId, setSelectedId] = useState<string | null>(null);
  const inventory = useRead(call.catalog.loadInventoryList, wanted);

  const { search, lowStockOnly } = wanted;
  const addProduct = async () => {
    const isPackage = await showSheet<boolean>(newProductQuestion);
    if (isPackage !== undefined) await push(<ProductEditor itemId={null} isPackage={isPackage} />);
  };

  const list = (
    <MinHeightScroll minHeight={300}>
      <Box sx={{ px: 2, pt: 2 }}>
        <SearchField hint="Cari nama, SKU, atau barcode" value={search} onChange={(text) => change({ search: text })} />
      </Box>
      {inventory && (
        <>
          <SummaryLine
            summary={inventory.summary}
            lowStockOnly={lowStockOnly}
            onLowStockOnly={() => change({ lowStockOnly: !lowStockOnly })}
          />
          <InventoryRows
            inventory={inventory}
            selectedId={isWide ? selectedId : null}
            onSelect={isWide ? setSelectedId : null}
            onEnd={readMore}
          />
        </>
      )}
    </MinHeightScroll>
  );

  const isCompact = isWide || height < 500;
  const mayAdd = inventory?.mayAddProduct;
  return (
    <Screen
      title="Barang & stok"
      fixed
      actions={
        isCompact &&
        mayAdd && (
          <Button startIcon={<Add />} onClick={addProduct}>
            Barang baru
          </Button>
        )
      }
      floating={
        !isCompact &&
        mayAdd && (
          <Fab variant="extended" color="primary" onClick={addProduct}>
            <Add sx={{ mr: 1 }} />
            Barang baru
          </Fab>
        )
      }
    >
      {isWide ? (
        <TwoPaneLayout
          list={list}
          listWidth={400}
          detail={selectedId && <StockCardPane variantId={selectedId} onGone={() => setSelectedId(null)} />}
          placeholder="Pilih barang di kiri"
        />
      ) : (
        list
      )}
    </Screen>
  );
}

/** True for a package. */
const newProductQuestion = (
  <ChoiceSheet
    choices={[
      { answer: false, icon: Goods, label: 'Barang', hint: 'Deterjen, plastik, pewangi… punya stok sendiri' },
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
    <Stack
      direction="row"
      sx={{ gap: 1.5, px: 2, py: 1, alignItems: 'center', flexShrink: 0, overflowX: 'auto', whiteSpace: 'nowrap' }}
    >
      <ChoiceChip label={`Stok menipis (${lowStockCount})`} selected={lowStockOnly} onClick={onLowStockOnly} />
      {stockValue !== null && <Typography>Nilai stok {formatRupiah(stockValue)}</Typography>}
      {negativeCount > 0 && <Typography color="error">{negativeCount} minus</Typography>}
    </Stack>
  );
}
