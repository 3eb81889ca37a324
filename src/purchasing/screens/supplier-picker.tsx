import { useClose } from 'kovani_mobile_ui';
import { SupplierList } from './supplier-list.tsx';

/** Closes with the id of the supplier that was tapped or added. */
export function SupplierPicker() {
  const close = useClose<string>();
  return <SupplierList title="Pilih supplier" includeInactive={false} onChosen={close} />;
}
