import { useNavigator } from 'kovani_mobile_ui';
import { useEffect } from 'react';
import { pushMessages } from '../../platform/browser/push-messages.ts';
import { call } from '../../screen_pieces/call.ts';
import { TicketScreen } from '../../support/screens/ticket-screen.tsx';
import { PushInbox } from '../../sync/push-inbox.ts';
import { ServiceOrderDetailScreen } from '../../workshop/screens/service-order-detail-screen.tsx';
import type { RootState } from '../root-state.ts';

const inbox = new PushInbox(pushMessages, {
  order: () => void call.sync.syncNow(),
  ticket: () => void call.support.checkSupportReplies(),
});

/** Whoever works here gets the server's messages, and what one is about opens over whatever screen is there. */
export function PushedNews({ syncedAs }: Pick<RootState, 'syncedAs'>) {
  const { push } = useNavigator();
  // biome-ignore lint/correctness/useExhaustiveDependencies: the server must hear it anew when it knows the device anew
  useEffect(() => {
    // The app works without them, and the next occasion tries again.
    register().catch(() => undefined);
  }, [syncedAs]);
  useEffect(
    () =>
      inbox.attend({
        order: (id) => void push(<ServiceOrderDetailScreen id={id} />),
        ticket: (number) => void push(<TicketScreen id={number} openedFromPush />),
      }),
    [push],
  );
  return null;
}

async function register(): Promise<void> {
  const serverKey = await call.sync.loadPushKey();
  await call.sync.sendPushToken(serverKey && (await pushMessages.token(serverKey)));
}
