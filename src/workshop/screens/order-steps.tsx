import Build from '@mui/icons-material/BuildOutlined';
import Chat from '@mui/icons-material/ChatOutlined';
import Check from '@mui/icons-material/CheckCircleOutlined';
import Parts from '@mui/icons-material/Inventory2Outlined';
import Pay from '@mui/icons-material/PaymentsOutlined';
import Resume from '@mui/icons-material/PlayArrowOutlined';
import Rework from '@mui/icons-material/ReplayOutlined';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Typography from '@mui/material/Typography';
import { useNavigator } from 'kovani_mobile_ui';
import type { ComponentType } from 'react';
import { formatDayMonthTime, localDateOf, timeText } from '../../core/dates.ts';
import { nowIso } from '../../core/time.ts';
import { call } from '../../screen_pieces/call.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useNewWorkCheck } from '../../service_orders/screens/use-new-work.tsx';
import { useOrderNotices } from '../../service_orders/screens/use-order-notices.tsx';
import { usePickup } from '../../service_orders/screens/use-pickup.tsx';
import type { OrderStep } from '../order-road.ts';
import type { ServiceOrderView } from '../order-view.ts';
import { PartRequestDialog } from './part-request-dialog.tsx';
import { useNextService } from './use-next-service.tsx';
import { usePartsCheck } from './use-parts-check.tsx';
import { useYesCheck } from './use-yes-check.tsx';

interface StepButton {
  id: string;
  label: string;
  icon: ComponentType;
}

const buttons: Record<OrderStep, StepButton> = {
  start: { id: 'order-start', label: 'Mulai kerjakan', icon: Build },
  ready: { id: 'order-ready', label: 'Selesai, siap diambil', icon: Check },
  parts: { id: 'order-parts', label: 'Minta part (menunggu part)', icon: Parts },
  resume: { id: 'order-resume', label: 'Part sudah ada, lanjut kerjakan', icon: Resume },
  pickup: { id: 'order-pickup', label: 'Ambil & bayar', icon: Pay },
  remind: { id: 'order-wa-ready', label: 'Kirim WA "kendaraan siap"', icon: Chat },
  rework: { id: 'order-rework', label: 'Kerjakan lagi (komplain)', icon: Rework },
};

/** What a mechanic may lack, by name: also what was found or asked for, and has no price yet. */
const partsOf = ({ lines }: ServiceOrderView['estimate']): string[] => {
  const parts = lines.filter(({ isPart, isDeclined, line }) => (isPart || line.needs_price === 1) && !isDeclined);
  return [...new Set(parts.map(({ line }) => line.description.replace(/\s+/g, ' ')))];
};

const toldQuestion = (
  <ConfirmDialog
    title="Kerjakan lagi?"
    text="Pelanggan sudah dikabari boleh ambil. Telepon dulu."
    confirmLabel="Kerjakan lagi"
    ids={{ confirm: 'order-rework-told' }}
  />
);

/** Moves the order on. What comes next is the large button. */
export function OrderSteps({ order }: { order: ServiceOrderView }) {
  const { id, status, road, estimate, money, details } = order;
  const { showDialog } = useNavigator();
  const { changeStatusAndNotify, sendOrderNotice } = useOrderNotices();
  const pickUp = usePickup();
  const checkYes = useYesCheck();
  const mayBeReady = usePartsCheck();
  const askNextService = useNextService();
  const isAllDone = useNewWorkCheck();

  const finish = async () => {
    const leftUndone = await checkYes(id);
    if (leftUndone === null || !(await mayBeReady(id))) return;
    if (!(await askNextService(order))) return;
    await changeStatusAndNotify(id, 'READY', { leftUndone });
  };
  const mayRemind = async () => {
    // It may have left a moment ago.
    const { automaticNoticeAt } = await call.workshop.loadServiceOrder(id);
    if (automaticNoticeAt === null) return true;
    const isToday = localDateOf(automaticNoticeAt) === localDateOf(nowIso());
    const when = isToday ? timeText(new Date(automaticNoticeAt)) : formatDayMonthTime(automaticNoticeAt);
    return showDialog<boolean>(
      <ConfirmDialog
        title={`Sudah dikirim ${when}. Kirim lagi?`}
        confirmLabel="Kirim lagi"
        ids={{ confirm: 'order-wa-again' }}
      />,
    );
  };
  const steps: Record<OrderStep, () => Promise<unknown>> = {
    start: () => changeStatusAndNotify(id, 'IN_PROGRESS'),
    ready: finish,
    parts: () => showDialog(<PartRequestDialog orderId={id} parts={partsOf(estimate)} />),
    resume: () => changeStatusAndNotify(id, 'IN_PROGRESS', { hasWaited: true }),
    pickup: () => pickUp(id),
    remind: async () => {
      if (!(await isAllDone(id)) || !(await mayRemind())) return;
      await sendOrderNotice(await call.serviceOrders.sendPickupNotice(id));
    },
    rework: async () => {
      const { isTold } = (await call.workshop.loadServiceOrder(id)).road;
      if (!isTold || (await showDialog<boolean>(toldQuestion))) await changeStatusAndNotify(id, 'IN_PROGRESS');
    },
  };
  const take = useAction((step: OrderStep) => steps[step]());
  const told = useAction(() => call.serviceOrders.noteCustomerTold(id));
  return (
    <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1, maxWidth: 840, mx: 'auto', p: 1.5 }}>
      {status === 'READY' && money && estimate.blocker && (
        <Typography color="error" data-testid="order-blocked" sx={{ width: '100%', fontWeight: 600 }}>
          {estimate.blocker}
        </Typography>
      )}
      {status === 'READY' && money && details.untold && (
        <Box sx={{ display: 'flex', alignItems: 'center', justifyContent: 'space-between', width: '100%' }}>
          <Typography sx={{ color: 'warning.main', fontWeight: 600 }}>Pelanggan belum dikabari</Typography>
          <Button
            size="small"
            disabled={told.busy}
            data-testid="order-told"
            onClick={() => told.run()}
            sx={{ flexShrink: 0 }}
          >
            Sudah dikabari
          </Button>
        </Box>
      )}
      {road.steps.map((step, index) => {
        const { id: key, label, icon: Icon } = buttons[step];
        const isNext = index === 0 && step !== 'rework';
        return (
          <Button
            key={step}
            variant={isNext ? 'contained' : 'outlined'}
            startIcon={<Icon />}
            disabled={take.busy || (step === 'pickup' && estimate.blocker !== null)}
            data-testid={key}
            onClick={() => take.run(step)}
            sx={isNext ? { width: '100%', minHeight: 56, fontSize: '1.125rem', fontWeight: 700 } : { flex: '1 1 9rem' }}
          >
            {step === 'pickup' && money?.payment.status === 'PAID' ? 'Serahkan kendaraan' : label}
          </Button>
        );
      })}
    </Box>
  );
}
