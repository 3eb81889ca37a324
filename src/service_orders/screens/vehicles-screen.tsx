import Typography from '@mui/material/Typography';
import { groupThousands } from '../../core/formats.ts';
import { call } from '../../core/screens/call.ts';
import { ListHead, ListScreen, ListSearch } from '../../core/screens/list-screen.tsx';
import { LongList } from '../../core/screens/long-list.tsx';
import { useDetail } from '../../core/screens/use-detail.tsx';
import { useLongSearch } from '../../core/screens/use-long-search.ts';
import { useRead } from '../../core/screens/use-read.ts';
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
      <LongList rows={found?.vehicles} idOf={({ id }) => id} search={list} empty="Belum ada kendaraan">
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
