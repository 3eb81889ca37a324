import Goods from '@mui/icons-material/Inventory2Outlined';
import Package from '@mui/icons-material/RedeemOutlined';
import Import from '@mui/icons-material/UploadFile';
import Warning from '@mui/icons-material/Warning';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import { SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { memo } from 'react';
import { formatQtyMilli, formatRupiah } from '../../core/formats.ts';
import { ImportScreen } from '../../data_io/import/screens/import-screen.tsx';
import { call } from '../../screen_pieces/call.ts';
import { ListRow } from '../../screen_pieces/list-row.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { useMayCall } from '../../screen_pieces/session.tsx';
import type { Detail } from '../../screen_pieces/use-detail.tsx';
import type { LongSearch } from '../../screen_pieces/use-long-search.ts';
import type { InventoryList } from '../inventory-list.ts';
import { type CatalogVariantRow, type InventoryVariantRow, variantDisplayName } from '../variant-rows.ts';
import { PackageScreen } from './package-screen.tsx';
import { ProductEditor } from './product-editor.tsx';

interface InventoryRowsProps {
  /** Undefined while it is being read. */
  inventory: InventoryList | undefined;
  search: LongSearch;
  /** The stock cards. */
  detail: Detail;
}

/** Goods first, the packages made of them below. */
export function InventoryRows({ inventory, search, detail }: InventoryRowsProps) {
  if (!inventory) return null;
  const { goods, packages, wanted } = inventory;
  const isSearched = wanted.search.trim() !== '' || wanted.lowStockOnly;
  return (
    <LongList
      rows={[...goods, ...packages]}
      idOf={({ variantId }) => variantId}
      search={search}
      empty={isSearched ? 'Tidak ada barang yang cocok' : <NoGoods mayAdd={inventory.mayAddProduct} />}
    >
      {(row) => (
        <InventoryRow
          row={row}
          isFirstPackage={row === packages[0]}
          selected={row.variantId === detail.openId}
          onSelect={detail.open}
        />
      )}
    </LongList>
  );
}

/** Most shops come from another app, or from a list. */
function NoGoods({ mayAdd }: { mayAdd: boolean }) {
  const { push } = useNavigator();
  const mayImport = useMayCall()(call.dataIo.loadImportSteps) && mayAdd;
  return (
    <>
      Belum ada barang. Tambahkan mis. "Oli mesin 1 L" untuk dijual ke pelanggan.
      {mayImport && (
        <Button
          startIcon={<Import />}
          onClick={() => push(<ImportScreen />)}
          sx={{ display: 'flex', mx: 'auto', mt: 2 }}
        >
          Impor dari Excel / CSV
        </Button>
      )}
    </>
  );
}

interface InventoryRowProps {
  row: InventoryVariantRow | CatalogVariantRow;
  isFirstPackage: boolean;
  selected: boolean;
  onSelect: (variantId: string) => void;
}

/** Scrolling and typing draw the list again and again; the rows that stay in sight needn't be. */
const InventoryRow = memo(({ row, isFirstPackage, selected, onSelect }: InventoryRowProps) => {
  const { push } = useNavigator();
  const open = () => {
    // Hidden goods have no stock card. Their editor has the switch that brings them back.
    if (row.isArchived) push(<ProductEditor itemId={row.itemId} isPackage={false} />);
    else onSelect(row.variantId);
  };
  return (
    <>
      {isFirstPackage && (
        <Box sx={{ px: 2 }}>
          <SectionHeader title="Paket barang" />
        </Box>
      )}
      {isPackage(row) ? (
        <PackageRow row={row} onClick={() => push(<PackageScreen itemId={row.itemId} />)} />
      ) : (
        <GoodsRow row={row} selected={selected} onClick={open} />
      )}
    </>
  );
});

const isPackage = (row: InventoryVariantRow | CatalogVariantRow): row is CatalogVariantRow =>
  row.itemType === 'COMPOSITE';

const detailsOf = ({ sellPrice, isArchived }: InventoryVariantRow | CatalogVariantRow, sku: string | null = null) =>
  [formatRupiah(sellPrice), sku, isArchived && 'disembunyikan'].filter(Boolean).join(' · ');

interface GoodsRowProps {
  row: InventoryVariantRow;
  selected: boolean;
  onClick: () => void;
}

/** Goods with their price, and their stock in red when it runs out. */
function GoodsRow({ row, selected, onClick }: GoodsRowProps) {
  return (
    <ListRow
      icon={row.isLow ? <Warning color="warning" /> : <Goods />}
      title={variantDisplayName(row)}
      details={detailsOf(row, row.sku)}
      amount={
        <Box component="span" sx={{ color: row.isLow || row.onHandMilli < 0 ? 'warning.main' : undefined }}>
          {formatQtyMilli(row.onHandMilli)} {row.unitCode}
        </Box>
      }
      selected={selected}
      onClick={onClick}
    />
  );
}

const PackageRow = ({ row, onClick }: { row: CatalogVariantRow; onClick: () => void }) => (
  <ListRow
    icon={<Package />}
    title={row.name}
    details={detailsOf(row)}
    amount={`bisa ${formatQtyMilli(row.onHandMilli ?? 0)}`}
    onClick={onClick}
  />
);
