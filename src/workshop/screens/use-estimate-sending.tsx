import { useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { TextDialog } from '../../screen_pieces/text-dialog.tsx';
import { type Action, useAction } from '../../screen_pieces/use-action.ts';
import { useLinks } from '../../screen_pieces/use-links.ts';
import { useLinkCheck } from './use-link-check.tsx';

/** Brings the estimate to the customer: by the store's own number, in a chat, or as a text to be read out. */
export function useEstimateSending(orderId: string): Action<[], void> {
  const { showDialog } = useNavigator();
  const { showMessage } = useFeedback();
  const { openWhatsAppChat } = useLinks();
  const checkLink = useLinkCheck({ title: 'Estimasi belum di server', otherWay: 'Kirim tanpa tautan' });

  return useAction(async () => {
    const withLink = await checkLink(() => call.workshop.approvalLinkStatus(orderId));
    if (withLink === undefined) return;
    const { text, phone, queued } = await call.workshop.prepareEstimateSending(orderId, withLink);
    if (queued) showMessage('Estimasi & tautan persetujuan dikirim otomatis lewat WhatsApp');
    else if (phone !== null) await openWhatsAppChat(phone, text);
    else
      await showDialog(
        <TextDialog
          title="Estimasi"
          text={text}
          hint="Pelanggan tidak punya nomor HP. Sampaikan langsung atau lewat telepon, lalu tandai jawabannya."
        />,
      );
  });
}
