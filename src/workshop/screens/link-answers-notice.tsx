/*
 * Watches for the newest customer answer to an estimate and, when it changes, fetches the notices,
 * alerts the staff and shows a message that leads to the order. It draws nothing itself.
 */
import { useNavigator } from 'kovani_mobile_ui';
import { useEffect, useEffectEvent } from 'react';
import { alertStaff } from '../../platform/browser/alert.ts';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { approvalNoticeText } from '../estimates/link-answers.ts';
import { ServiceOrderDetailScreen } from './service-order-detail-screen.tsx';

/** Says on whatever screen is open that a customer has answered an estimate. */
export function LinkAnswersNotice() {
  const { push } = useNavigator();
  const { showMessage } = useFeedback();
  const newest = useRead(call.workshop.newestLinkAnswer);
  const announce = useAction(async () => {
    const notices = await call.workshop.newLinkApprovalNotices();
    // With several answers the message gives their number, but its button opens the order of the
    // last one only.
    const last = notices.at(-1);
    // The newest answer can change without any notices to tell, and then there is neither alert
    // nor message.
    if (!last) return;
    alertStaff();
    const text =
      notices.length > 1 ? `${notices.length} jawaban estimasi baru dari pelanggan` : approvalNoticeText(last);
    const open = () => void push(<ServiceOrderDetailScreen id={last.orderId} />);
    showMessage(text, { seconds: 10, barId: 'link-answer-snack', action: { label: 'Buka', run: open } });
  });
  const tell = useEffectEvent(announce.run);
  // Depends on the newest answer alone, so an ordinary render does not announce again.
  useEffect(() => {
    if (newest) void tell();
  }, [newest]);
  return null;
}
