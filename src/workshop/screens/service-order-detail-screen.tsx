import Alert from '@mui/material/Alert';
import Stack from '@mui/material/Stack';
import { MaxWidthContainer, Screen } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { RefusedScreen } from '../../screen_pieces/refused-screen.tsx';
import { useReadOrRefusal } from '../../screen_pieces/use-read.ts';
import { CustomerLinkCard } from './customer-link-card.tsx';
import { NewWorkNotice } from './new-work-notice.tsx';
import { OrderAftercare } from './order-aftercare.tsx';
import { OrderEstimatePanel } from './order-estimate-panel.tsx';
import { OrderFacts } from './order-facts.tsx';
import { OrderFloor } from './order-floor.tsx';
import { OrderHeader } from './order-header.tsx';
import { OrderHistory } from './order-history.tsx';
import { OrderMenu } from './order-menu.tsx';
import { OrderPayments } from './order-payments.tsx';
import { OrderPhotoSection } from './order-photo-section.tsx';
import { OrderSteps } from './order-steps.tsx';
import { OrderTransfer } from './order-transfer.tsx';
import { OtherBranchNotice } from './other-branch-notice.tsx';
import { UntoldArrivalNotice } from './untold-arrival-notice.tsx';

interface ServiceOrderDetailScreenProps {
  id: string;
  /** The camera opens by itself: somebody stands beside the vehicle. */
  photoAtOnce?: boolean;
}

/** Everything about one order, from whose vehicle it is to what has happened since. */
export function ServiceOrderDetailScreen({ id, photoAtOnce = false }: ServiceOrderDetailScreenProps) {
  const { answer: order, refusal } = useReadOrRefusal(call.workshop.loadServiceOrder, id);
  if (!order) return <RefusedScreen refusal={refusal} />;
  return (
    <Screen
      title={order.number}
      actions={<OrderMenu order={order} />}
      footer={order.road.steps.length > 0 && <OrderSteps order={order} />}
    >
      <MaxWidthContainer maxWidth={840}>
        <Stack sx={{ gap: 2 }}>
          <OtherBranchNotice order={order} />
          <OrderTransfer order={order} />
          <OrderHeader order={order} />
          {order.estimate.answer && <Alert severity="success">{order.estimate.answer}</Alert>}
          <NewWorkNotice order={order} />
          {order.untoldArrival && <UntoldArrivalNotice orderId={id} arrival={order.untoldArrival} />}
          <OrderFacts order={order} />
          <OrderEstimatePanel order={order} />
          <OrderFloor order={order} />
          <OrderPhotoSection order={order} photoAtOnce={photoAtOnce} />
          <OrderPayments order={order} />
          <CustomerLinkCard order={order} page={order.road.customerPage} />
          <OrderAftercare order={order} />
          <OrderHistory order={order} />
        </Stack>
      </MaxWidthContainer>
    </Screen>
  );
}
