import Inactive from '@mui/icons-material/Block';
import Active from '@mui/icons-material/CheckCircleOutlined';
import Delete from '@mui/icons-material/DeleteOutlined';
import { useClose, useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { ChoiceSheet } from '../../screen_pieces/choice-sheet.tsx';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import type { SupplierDetail } from '../supplier-detail.ts';

/** What can be done about a supplier besides changing it. Belongs into the supplier's own screen, which a deletion ends. */
export function useSupplierMenu(): (detail: SupplierDetail) => Promise<void> {
  const close = useClose();
  const { showDialog, showSheet } = useNavigator();
  const { showMessage } = useFeedback();

  const toggle = useAction(async ({ id, active }: SupplierDetail['supplier']) => {
    await call.purchasing.setSupplierActive(id, active !== 1);
    showMessage(active === 1 ? 'Supplier dinonaktifkan' : 'Supplier diaktifkan');
  });
  const remove = useAction(async (detail: SupplierDetail) => {
    if (!(await showDialog<boolean>(<RemoveQuestion detail={detail} />))) return;
    const result = await call.purchasing.deleteSupplier(detail.supplier.id);
    if (result === 'DEACTIVATED') {
      return showMessage('Supplier sudah dipakai di transaksi, jadi dinonaktifkan (riwayat tetap ada)');
    }
    showMessage('Supplier dihapus');
    close();
  });

  return async (detail) => {
    const { supplier } = detail;
    const action = await showSheet<() => void>(
      <ChoiceSheet
        title={supplier.name}
        choices={[
          {
            answer: () => toggle.run(supplier),
            icon: supplier.active === 1 ? Inactive : Active,
            label: supplier.active === 1 ? 'Nonaktifkan' : 'Aktifkan lagi',
            id: 'supplier-toggle',
          },
          { answer: () => remove.run(detail), icon: Delete, label: 'Hapus', id: 'supplier-remove' },
        ]}
      />,
    );
    action?.();
  };
}

const RemoveQuestion = ({ detail: { supplier, isUsed } }: { detail: SupplierDetail }) => (
  <ConfirmDialog
    title="Hapus supplier?"
    text={
      isUsed
        ? `${supplier.name} sudah dipakai di barang masuk atau utang, jadi tidak bisa dihapus. Supplier akan dinonaktifkan; riwayatnya tetap ada.`
        : `${supplier.name} dan daftar barangnya akan dihapus.`
    }
    confirmLabel={isUsed ? 'Nonaktifkan' : 'Hapus'}
    isDangerous={!isUsed}
    ids={{ confirm: 'supplier-remove-ok' }}
  />
);
