import Add from '@mui/icons-material/Add';
import Goods from '@mui/icons-material/Inventory2Outlined';
import QrCodeScanner from '@mui/icons-material/QrCodeScanner';
import Box from '@mui/material/Box';
import IconButton from '@mui/material/IconButton';
import { CenteredNotice, MinHeightScroll, Screen, useClose, useNavigator, useWindowSize } from 'kovani_mobile_ui';
import { AppError } from '../../core/errors.ts';
import { formatQtyMilli, formatRupiah } from '../../core/formats.ts';
import { call } from '../../core/screens/call.ts';
import { CodeScanScreen } from '../../core/screens/code-scan-screen.tsx';
import { ListRow } from '../../core/screens/list-row.tsx';
import { LongList } from '../../core/screens/long-list.tsx';
import { SearchField } from '../../core/screens/search-field.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import { useLongSearch } from '../../core/screens/use-long-search.ts';
import { useRead } from '../../core/screens/use-read.ts';
import type { FoundCode } from '../catalog-search.ts';
import { type CatalogVariantRow, variantLabelOfRow } from '../variant-rows.ts';

/** Lists stocked goods and closes with what was tapped or scanned: the code of a carton gives the carton too. */
export function GoodsPicker() {
  const close = useClose<FoundCode>();
  const { push } = useNavigator();
  const { height } = useWindowSize();
  const { wanted, change, readMore } = useLongSearch({ query: '' });
  const rows = useRead(call.catalog.searchCatalogVariants, wanted);
  const goods = rows?.filter(({ item_type }) => item_type === 'STOCKED_GOOD');
  const { query } = wanted;

  const scan = useAction(async () => {
    const code = await push<string>(<CodeScanScreen title="Scan barcode barang" />);
    if (code === undefined) return;
    const found = await call.catalog.lookupPurchaseBarcode(code);
    if (!found) throw new AppError('NOT_FOUND', `Barcode ${code} belum terdaftar. Tambahkan dulu di Produk & stok.`);
    close(found);
  });

  return (
    <Screen
      title="Pilih barang"
      fixed
      actions={
        <IconButton aria-label="Scan barcode" data-testid="gp-scan" onClick={scan.run}>
          <QrCodeScanner />
        </IconButton>
      }
    >
      <Box sx={{ height: '100%', maxWidth: 760, mx: 'auto' }}>
        <MinHeightScroll minHeight={340}>
          <Box sx={{ p: 2 }}>
            <SearchField
              id="gp-search"
              hint="Cari nama, SKU, atau barcode"
              autoFocus={height >= 500}
              value={query}
              onChange={(text) => change({ query: text })}
            />
          </Box>
          {goods?.length === 0 && (
            <CenteredNotice>
              {query.trim() ? `Tidak ada barang "${query}"` : 'Belum ada barang berstok. Tambahkan di Produk & stok.'}
            </CenteredNotice>
          )}
          {rows && goods && goods.length > 0 && (
            <LongList key={query} rows={goods} idOf={(row) => row.variant_id} onEnd={() => readMore(rows.length)}>
              {(row) => (
                <ListRow
                  icon={<Goods />}
                  title={variantLabelOfRow(row)}
                  details={detailsOf(row)}
                  amount={<Add />}
                  data-testid={`gp-item-${row.variant_id}`}
                  onClick={() => close({ row, unit: null })}
                />
              )}
            </LongList>
          )}
        </MinHeightScroll>
      </Box>
    </Screen>
  );
}

const detailsOf = ({ on_hand_milli, unit_code, cost_price, sku, barcode }: CatalogVariantRow): string =>
  [
    `stok ${formatQtyMilli(on_hand_milli ?? 0)} ${unit_code ?? ''}`.trim(),
    cost_price !== null && `HPP ${formatRupiah(cost_price)}`,
    sku,
    barcode,
  ]
    .filter(Boolean)
    .join(' · ');
