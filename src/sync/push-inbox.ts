import type { PushMessages } from '../platform/push-messages.ts';

/** The order whose estimate a customer has answered, when the message tells of one. */
const approvedOrderId = ({ type, order_id }: Readonly<Record<string, unknown>>): string | null =>
  type === 'workshop_approval' && typeof order_id === 'string' && order_id !== '' ? order_id : null;

/**
 * Leads messages of the server to what they are about. It is there as long as the app: an order whose notice somebody
 * taps while the phone is locked opens for who signs in next.
 */
export class PushInbox {
  private waitingOrderId: string | null = null;
  private openOrder: ((orderId: string) => void) | null = null;

  constructor(messages: PushMessages, syncNow: () => void) {
    messages.watch(({ data, isOpened }) => {
      const orderId = approvedOrderId(data);
      if (orderId === null) return;
      if (isOpened) this.waitingOrderId = orderId;
      this.deliver();
      // The answer itself comes with the other changes.
      syncNow();
    });
  }

  /** Somebody has signed in. Gives what to do when that person leaves. */
  attend(openOrder: (orderId: string) => void): () => void {
    this.openOrder = openOrder;
    this.deliver();
    return () => {
      this.openOrder = null;
    };
  }

  private deliver(): void {
    if (this.waitingOrderId === null || this.openOrder === null) return;
    this.openOrder(this.waitingOrderId);
    this.waitingOrderId = null;
  }
}
