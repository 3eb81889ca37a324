import { useDetail } from '../../screen_pieces/use-detail.tsx';
import { SupplierList } from './supplier-list.tsx';
import { SupplierPanel } from './supplier-panel.tsx';

/** Everybody whom the store buys from, and what it still owes them. */
export function SuppliersScreen() {
  const detail = useDetail(SupplierPanel, 'Pilih supplier di kiri');
  return <SupplierList title="Supplier" includeInactive detail={detail} onChosen={detail.open} />;
}
