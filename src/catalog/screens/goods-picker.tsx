import Add from '@mui/icons-material/Add';
import Goods from '@mui/icons-material/Inventory2Outlined';
import QrCodeScanner from '@mui/icons-material/QrCodeScanner';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import { useClose, useNavigator, useWindowSize } from 'kovani_mobile_ui';
import { AppError } from '../../core/errors.ts';
import { formatQtyWithUnit, formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { CodeScanScreen } from '../../screen_pieces/code-scan-screen.tsx';
import { ListRow } from '../../screen_pieces/list-row.tsx';
import { ListScreen, ListSearch } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { useMay, useMayCall } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useLongSearch } from '../../screen_pieces/use-long-search.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { NewPartDialog } from '../../workshop/screens/new-part-dialog.tsx';
import type { FoundCode } from '../catalog-search.ts';
import { type CatalogVariantRow, variantLabelOfRow } from '../variant-rows.ts';

/** For who may not add goods. */
export const askOwnerForGoods = 'Minta pemilik menambah barang ini.';

/** Lists stocked goods and closes with what was tapped or scanned: the code of a carton gives the carton too. */
export function GoodsPicker() {
  const close = useClose<FoundCode>();
  const { push } = useNavigator();
  const { height } = useWindowSize();
  const list = useLongSearch({ query: '' });
  const rows = useRead(call.catalog.searchCatalogVariants, list.wanted);
  const { query } = list.wanted;
  const mayManage = useMay('catalog.manage');

  const scan = useAction(async () => {
    const code = await push<string>(<CodeScanScreen title="Scan barcode barang" />);
    if (code === undefined) return;
    const found = await call.catalog.lookupPurchaseBarcode(code);
    if (!found) {
      const wayOn = mayManage ? 'Tambahkan dulu di Sparepart & stok.' : askOwnerForGoods;
      throw new AppError('NOT_FOUND', `Barcode ${code} belum terdaftar. ${wayOn}`);
    }
    close(found);
  });

  return (
    <ListScreen
      title="Pilih barang"
      actions={
        <IconButton aria-label="Scan barcode" data-testid="gp-scan" onClick={scan.run}>
          <QrCodeScanner />
        </IconButton>
      }
    >
      <ListSearch
        id="gp-search"
        hint="Cari nama, SKU, atau barcode"
        autoFocus={height >= 500}
        value={query}
        onChange={(text) => list.change({ query: text })}
      />
      <LongList
        rows={rows?.filter(({ itemType }) => itemType === 'STOCKED_GOOD')}
        idOf={({ variantId }) => variantId}
        search={list}
        found={rows?.length}
        empty={
          query.trim() ? (
            <UnknownGoods query={query} />
          ) : (
            `Belum ada barang berstok.${mayManage ? ' Tambahkan di Sparepart & stok.' : ''}`
          )
        }
      >
        {(row) => (
          <ListRow
            icon={<Goods />}
            title={variantLabelOfRow(row)}
            details={detailsOf(row)}
            trailing={<Add />}
            data-testid={`gp-item-${row.variantId}`}
            onClick={() => close({ row, unit: null })}
          />
        )}
      </LongList>
    </ListScreen>
  );
}

/** What comes for the first time has no stock yet: its delivery brings it. */
function UnknownGoods({ query }: { query: string }) {
  const close = useClose<FoundCode>();
  const { showDialog } = useNavigator();
  const mayCall = useMayCall();
  const mayManage = useMay('catalog.manage');
  const mayAdd = mayManage && mayCall(call.workshop.createPartFromOrder);
  // Nobody calls a part by the barcode that was scanned.
  const name = /^\d{8,}$/.test(query.trim()) ? '' : query;
  const add = async () => {
    const row = await showDialog<CatalogVariantRow>(<NewPartDialog name={name} />);
    if (row) close({ row, unit: null });
  };
  return (
    <>
      {`Tidak ada barang "${query}"${mayManage ? '' : `. ${askOwnerForGoods}`}`}
      {mayAdd && (
        <Button startIcon={<Add />} onClick={add} sx={{ display: 'flex', mx: 'auto', mt: 2 }}>
          Part baru
        </Button>
      )}
    </>
  );
}

const detailsOf = ({ onHandMilli, unitCode, costPrice, sku, barcode }: CatalogVariantRow): string =>
  [
    `stok ${formatQtyWithUnit(onHandMilli ?? 0, unitCode)}`,
    costPrice !== null && `HPP ${formatRupiah(costPrice)}`,
    sku,
    barcode,
  ]
    .filter(Boolean)
    .join(' · ');
