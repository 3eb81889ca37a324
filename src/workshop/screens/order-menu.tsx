import Cancel from '@mui/icons-material/CancelOutlined';
import Menu from '@mui/icons-material/MoreVert';
import Cash from '@mui/icons-material/PaymentsOutlined';
import Photos from '@mui/icons-material/PhotoLibraryOutlined';
import Move from '@mui/icons-material/SwapHorizOutlined';
import IconButton from '@mui/material/IconButton';
import { useNavigator } from 'kovani_mobile_ui';
import { call } from '../../core/screens/call.ts';
import { type Choice, ChoiceSheet } from '../../core/screens/choice-sheet.tsx';
import { useFeedback } from '../../core/screens/feedback.tsx';
import { useMay } from '../../core/screens/session.tsx';
import { useAction } from '../../core/screens/use-action.ts';
import { MoveOrderDialog } from '../../service_orders/screens/move-order-dialog.tsx';
import type { ServiceOrderView } from '../order-view.ts';
import { CancelOrderDialog } from './cancel-order-dialog.tsx';
import { DownPaymentDialog } from './down-payment-dialog.tsx';

/** What is seldom done with an order. */
export function OrderMenu({ order }: { order: ServiceOrderView }) {
  const { showSheet, showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  const mayManage = useMay('services.manage');
  const { id, kind, canChange, photos, money, details, transferTargets } = order;
  const { keepPhotos } = details;

  const keep = async () => {
    await call.workshop.setKeepPhotos(id, !keepPhotos);
    showMessage(
      keepPhotos
        ? 'Foto kembali dihapus otomatis 90 hari setelah diambil'
        : 'Foto order ini disimpan (tidak dihapus otomatis)',
    );
  };
  const pay = () => showDialog(<DownPaymentDialog orderId={id} />);
  const cancel = () => showDialog(<CancelOrderDialog order={order} />);
  const move = () => showDialog(<MoveOrderDialog order={order} targets={transferTargets} />);
  const entries: (Choice<() => Promise<unknown>> | false)[] = [
    money?.canAddDeposit === true && { answer: pay, icon: Cash, label: 'Tambah DP', id: 'order-menu-dp' },
    money !== null && canChange && { answer: cancel, icon: Cancel, label: 'Batalkan order', id: 'order-menu-cancel' },
    transferTargets.length > 0 && {
      answer: move,
      icon: Move,
      label: 'Pindah ke cabang lain',
      id: 'order-menu-transfer',
    },
    kind === 'WORKSHOP' &&
      mayManage &&
      photos.length > 0 && {
        answer: keep,
        icon: Photos,
        label: keepPhotos ? 'Hapus foto otomatis lagi' : 'Simpan foto (jangan dihapus otomatis)',
        id: 'order-menu-keep',
      },
  ];
  const choices = entries.filter((entry) => entry !== false);
  const open = useAction(async () => {
    const chosen = await showSheet<() => Promise<unknown>>(<ChoiceSheet title={order.number} choices={choices} />);
    await chosen?.();
  });
  if (choices.length === 0) return null;
  return (
    <IconButton color="inherit" aria-label="Menu order" data-testid="order-menu" onClick={() => open.run()}>
      <Menu />
    </IconButton>
  );
}
