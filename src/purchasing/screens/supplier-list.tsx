import Inactive from '@mui/icons-material/Block';
import ChevronRight from '@mui/icons-material/ChevronRight';
import Truck from '@mui/icons-material/LocalShippingOutlined';
import { useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { ListRow } from '../../screen_pieces/list-row.tsx';
import { ListScreen, ListSearch } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import type { Detail } from '../../screen_pieces/use-detail.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { SupplierEntry } from '../supplier-search.ts';
import { SupplierDialog } from './supplier-dialog.tsx';

interface SupplierListProps {
  title: string;
  includeInactive: boolean;
  /** Left out where one is to be picked. */
  detail?: Detail;
  onChosen: (supplierId: string) => void;
}

/** Suppliers to search and to add to. */
export function SupplierList({ title, includeInactive, detail, onChosen }: SupplierListProps) {
  const { showDialog } = useNavigator();
  const [query, setQuery] = useState('');
  const found = useRead(call.purchasing.loadSupplierList, { query, includeInactive });
  const addSupplier = async () => {
    const id = await showDialog<string>(<SupplierDialog initialName={query.trim()} />);
    if (id !== undefined) onChosen(id);
  };
  return (
    <ListScreen
      title={title}
      add={found?.mayManage && { label: 'Supplier baru', id: 'supplier-add', onClick: addSupplier }}
      detail={detail}
      listWidth={400}
    >
      <ListSearch id="supplier-search" hint="Cari nama, kode, no. HP, atau kontak" value={query} onChange={setQuery} />
      <LongList
        rows={found?.suppliers}
        idOf={({ id }) => id}
        empty={query.trim() ? `Tidak ada supplier "${query}".` : 'Belum ada supplier. Tekan "Supplier baru".'}
      >
        {(supplier) => (
          <ListRow
            icon={supplier.isActive ? <Truck /> : <Inactive />}
            title={supplier.name}
            details={supplierDetails(supplier)}
            amount={supplier.payableBalance > 0 && formatRupiah(supplier.payableBalance)}
            state={supplier.payableBalance > 0 && 'utang'}
            trailing={supplier.payableBalance === 0 && !detail && <ChevronRight />}
            selected={supplier.id === detail?.openId}
            data-testid={`supplier-${supplier.id}`}
            onClick={() => onChosen(supplier.id)}
          />
        )}
      </LongList>
    </ListScreen>
  );
}

const supplierDetails = ({ code, contactName, phone, isActive, paymentTermDays }: SupplierEntry): string =>
  [code, contactName, phone, !isActive && 'nonaktif', paymentTermDays > 0 && `tempo ${paymentTermDays} hari`]
    .filter(Boolean)
    .join(' · ');
