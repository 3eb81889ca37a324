import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useLinks } from '../../screen_pieces/use-links.ts';

/** Tells a customer that a part is here: the store's own number does so, or the user in a chat. */
export function useArrivalMessage(orderId: string, lineId: string): (phone: string, text: string) => Promise<void> {
  const { showMessage } = useFeedback();
  const { openWhatsAppChat } = useLinks();
  return async (phone, text) => {
    if (await call.workshop.queuePartArrivedNotice(orderId, lineId)) {
      showMessage('Kabar part datang dikirim otomatis lewat WhatsApp');
    } else await openWhatsAppChat(phone, text);
  };
}
