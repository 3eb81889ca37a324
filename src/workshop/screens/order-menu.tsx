import Cancel from '@mui/icons-material/CancelOutlined';
import JobCard from '@mui/icons-material/ConstructionOutlined';
import Paper from '@mui/icons-material/DescriptionOutlined';
import Key from '@mui/icons-material/KeyOutlined';
import Menu from '@mui/icons-material/MoreVert';
import Cash from '@mui/icons-material/PaymentsOutlined';
import Photos from '@mui/icons-material/PhotoLibraryOutlined';
import Receipt from '@mui/icons-material/ReceiptLongOutlined';
import Move from '@mui/icons-material/SwapHorizOutlined';
import IconButton from '@mui/material/IconButton';
import { useNavigator } from 'kovani_mobile_ui';
import { keptDays } from '../../core/kept-days.ts';
import type { ReadyDocument } from '../../printing/ready-document.ts';
import { usePrintOrShare } from '../../printing/screens/use-print-or-share.ts';
import { call } from '../../screen_pieces/call.ts';
import { type Choice, ChoiceSheet } from '../../screen_pieces/choice-sheet.tsx';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { MoveOrderDialog } from '../../service_orders/screens/move-order-dialog.tsx';
import type { ServiceOrderView } from '../order-view.ts';
import { CancelOrderDialog } from './cancel-order-dialog.tsx';
import { DownPaymentDialog } from './down-payment-dialog.tsx';

/** What is seldom done with an order. */
export function OrderMenu({ order }: { order: ServiceOrderView }) {
  const { showSheet, showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  const mayManage = useMay('services.manage');
  const { id, kind, status, canChange, photos, money, details, transferTargets } = order;
  const { keepPhotos } = details;

  const keep = async () => {
    await call.workshop.setKeepPhotos(id, !keepPhotos);
    showMessage(
      keepPhotos
        ? `Foto kembali dihapus otomatis ${keptDays.orderPhoto} hari setelah diambil`
        : 'Foto order ini disimpan (tidak dihapus otomatis)',
    );
  };
  const pay = () => showDialog(<DownPaymentDialog orderId={id} />);
  const cancel = () => showDialog(<CancelOrderDialog order={order} />);
  const move = () => showDialog(<MoveOrderDialog order={order} targets={transferTargets} />);
  const paper = usePrintOrShare((load: () => Promise<ReadyDocument>) => load());
  const print = (load: () => Promise<ReadyDocument>) => () => paper.run(load);
  const sale = money?.sales.findLast(({ isVoided }) => !isVoided);
  const entries: (Choice<() => Promise<unknown>> | false | undefined)[] = [
    money !== null && {
      answer: print(() => call.workshop.loadWorkOrder(id)),
      icon: Paper,
      label: 'Cetak SPK / estimasi',
      id: 'order-menu-spk',
    },
    {
      answer: print(() => call.workshop.loadJobCard(id)),
      icon: JobCard,
      label: 'Cetak jobcard mekanik',
      id: 'order-menu-jobcard',
    },
    { answer: print(() => call.workshop.loadKeyTag(id)), icon: Key, label: 'Cetak label kunci', id: 'order-menu-tag' },
    money !== null &&
      status === 'PICKED_UP' && {
        answer: print(() => call.workshop.loadServiceReceipt(id)),
        icon: Receipt,
        label: 'Cetak nota servis',
        id: 'order-menu-invoice',
      },
    sale && {
      answer: print(() => call.sales.loadSaleReceipt(sale.id, { copy: true })),
      icon: Receipt,
      label: 'Cetak ulang struk',
      id: 'order-menu-receipt',
    },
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
  const choices = entries.filter((entry) => entry !== undefined && entry !== false);
  const open = useAction(async () => {
    const chosen = await showSheet<() => Promise<unknown>>(<ChoiceSheet title={order.number} choices={choices} />);
    await chosen?.();
  });
  return (
    <IconButton color="inherit" aria-label="Menu order" data-testid="order-menu" onClick={() => open.run()}>
      <Menu />
    </IconButton>
  );
}
