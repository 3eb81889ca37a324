import { useEffect, useEffectEvent } from 'react';
import { call } from '../../core/screens/call.ts';
import { pushMessages } from '../../platform/browser/push-messages.ts';
import { PushInbox } from '../../sync/push-inbox.ts';

const inbox = new PushInbox(pushMessages, () => void call.sync.syncNow());

/** For the first screen of whoever works here: orders that customers have answered open over it. */
export function usePushMessages(openOrder: (orderId: string) => void): void {
  const open = useEffectEvent(openOrder);
  useEffect(() => {
    pushMessages
      .token()
      .then(call.sync.sendPushToken)
      // The app works without them, and the next sign-in tries again.
      .catch(() => undefined);
    return inbox.attend((orderId) => open(orderId));
  }, []);
}
