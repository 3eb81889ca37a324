import Button from '@mui/material/Button';
import List from '@mui/material/List';
import ListItem from '@mui/material/ListItem';
import ListItemButton from '@mui/material/ListItemButton';
import ListItemText from '@mui/material/ListItemText';
import { CenteredNotice, largeLetters, useNavigator } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { Parts } from '../../screen_pieces/list-row.tsx';
import { ListScreen } from '../../screen_pieces/list-screen.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { PricedService } from '../price-list.ts';
import { PartWarrantyListScreen } from './part-warranty-list-screen.tsx';
import { ServiceEditorDialog } from './service-editor-dialog.tsx';
import { ServicePackageEditor } from './service-package-editor.tsx';

/** What the workshop does, and what it asks for it. */
export function ServicePriceListScreen() {
  const { push, showDialog } = useNavigator();
  const mayPrice = useMay('catalog.manage');
  const mayManage = useMay('services.manage');
  const list = useRead(call.priceList.loadPriceList);
  const edit = (service: PricedService | null) =>
    list && showDialog(<ServiceEditorDialog service={service} mode={list.mode} />);
  return (
    <ListScreen
      title="Jasa & harga"
      add={mayPrice && { label: 'Jasa baru', id: 'service-add', onClick: () => edit(null) }}
      actions={
        mayManage && (
          <Button data-testid="service-part-warranty" onClick={() => push(<PartWarrantyListScreen />)}>
            Garansi part
          </Button>
        )
      }
    >
      {list?.services.length === 0 && (
        <CenteredNotice>Belum ada jasa. Tambahkan jasa servis dan harganya.</CenteredNotice>
      )}
      <List disablePadding>
        {list?.services.map((service) => (
          <ListItem
            key={service.itemId}
            divider
            disablePadding
            sx={{ [largeLetters]: { display: 'block', textAlign: 'right' } }}
          >
            <ListItemButton
              data-testid={`service-${service.name}`}
              disabled={!mayPrice}
              onClick={() => edit(service)}
              sx={{ '&.Mui-disabled': { opacity: 1 } }}
            >
              <ListItemText
                primary={service.name}
                secondary={<Parts text={detailsOf(service)} />}
                slotProps={{ primary: { sx: { fontWeight: 600 } } }}
              />
            </ListItemButton>
            {mayManage && (
              <Button
                data-testid={`service-package-${service.name}`}
                onClick={() => push(<ServicePackageEditor service={service} />)}
                sx={{ flexShrink: 0, mr: 1 }}
              >
                Paket
              </Button>
            )}
          </ListItem>
        ))}
      </List>
    </ListScreen>
  );
}

const detailsOf = ({ prices, isHidden }: PricedService): string =>
  [...prices.map(({ label, amount }) => `${label} ${formatRupiah(amount)}`), isHidden && 'disembunyikan']
    .filter(Boolean)
    .join(' · ');
