import Typography from '@mui/material/Typography';
import { groupThousands } from '../../core/formats.ts';
import { withTyped } from '../../core/texts.ts';
import { call } from '../../screen_pieces/call.ts';
import { ListHead, ListScreen, ListSearch } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { useDetail } from '../../screen_pieces/use-detail.tsx';
import { useLongSearch } from '../../screen_pieces/use-long-search.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { VehicleRow } from './vehicle-row.tsx';
import { VehicleScreen } from './vehicle-screen.tsx';

/** Every vehicle that was ever here. */
export function VehiclesScreen() {
  const list = useLongSearch({ search: '' });
  const found = useRead(call.serviceOrders.searchVehicles, list.wanted);
  const detail = useDetail(VehicleScreen, 'Pilih kendaraan untuk melihat riwayatnya');
  return (
    <ListScreen title="Kendaraan" detail={detail}>
      <ListSearch
        id="vehicles-search"
        hint="Cari plat, nama pemilik, atau merek"
        value={list.wanted.search}
        onChange={(search) => list.change({ search })}
      />
      {found && (
        <ListHead>
          <Typography color="textSecondary">{groupThousands(found.count)} kendaraan</Typography>
        </ListHead>
      )}
      <LongList
        rows={found?.vehicles}
        idOf={({ id }) => id}
        search={list}
        empty={withTyped('Belum ada kendaraan', list.wanted.search)}
      >
        {(vehicle) => (
          <VehicleRow
            vehicle={vehicle}
            owner={vehicle.ownerName ?? 'Pemilik belum diisi'}
            data-testid={`vehicle-${vehicle.plateKey}`}
            selected={vehicle.id === detail.openId}
            onClick={() => detail.open(vehicle.id)}
          />
        )}
      </LongList>
    </ListScreen>
  );
}
