import Edit from '@mui/icons-material/EditOutlined';
import Card from '@mui/material/Card';
import IconButton from '@mui/material/IconButton';
import List from '@mui/material/List';
import ListItem from '@mui/material/ListItem';
import ListItemText from '@mui/material/ListItemText';
import Typography from '@mui/material/Typography';
import { AmountRow, CenteredNotice, MaxWidthContainer, Screen, SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { formatQtyMilli, formatRupiah } from '../../core/formats.ts';
import { PublicPriceSwitch } from '../../directory/screens/public-price-switch.tsx';
import { call } from '../../screen_pieces/call.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { PackageDetail } from '../package-detail.ts';
import { ProductEditor } from './product-editor.tsx';

/** What a package costs, what it holds, and how many of it the stock suffices for. */
export function PackageScreen({ itemId }: { itemId: string }) {
  const { push } = useNavigator();
  const detail = useRead(call.catalog.loadPackageDetail, itemId);
  return (
    <Screen
      title={detail?.row.name}
      actions={
        detail?.mayEditProduct && (
          <IconButton aria-label="Ubah" onClick={() => push(<ProductEditor itemId={itemId} isPackage />)}>
            <Edit />
          </IconButton>
        )
      }
    >
      {detail && <PackageContents detail={detail} />}
      {detail === null && <CenteredNotice>Paket tidak ditemukan</CenteredNotice>}
    </Screen>
  );
}

function PackageContents({ detail: { row, components } }: { detail: PackageDetail }) {
  const buildable = row.onHandMilli ?? 0;
  return (
    <MaxWidthContainer maxWidth={840}>
      <Card sx={{ px: 2, py: 1 }}>
        <AmountRow label="Harga jual" value={formatRupiah(row.sellPrice)} strong />
        {row.costPrice !== null && <AmountRow label="Harga modal (dari isinya)" value={formatRupiah(row.costPrice)} />}
        <AmountRow
          label="Bisa dibuat dari stok"
          value={formatQtyMilli(buildable)}
          color={buildable <= 0 ? 'error.main' : undefined}
        />
        {row.isArchived && <AmountRow label="Status" value="Disembunyikan" />}
      </Card>
      {!row.isArchived && <PublicPriceSwitch itemId={row.itemId} />}
      <SectionHeader title="Isi per paket" />
      <List disablePadding>
        {components.map(({ componentVariantId, name, onHandMilli, qtyMilli, unitCode }) => (
          <ListItem key={componentVariantId} divider>
            <ListItemText primary={name} secondary={`Stok ${formatQtyMilli(onHandMilli)} ${unitCode ?? ''}`} />
            <Typography noWrap sx={{ fontWeight: 700, flexShrink: 0 }}>
              {formatQtyMilli(qtyMilli)} {unitCode}
            </Typography>
          </ListItem>
        ))}
      </List>
      <Typography variant="body2" color="textSecondary" sx={{ mt: 2 }}>
        Saat paket dijual, stok setiap isinya ikut berkurang. Retur atau batal mengembalikannya.
      </Typography>
    </MaxWidthContainer>
  );
}
