/*
 * Draws nothing itself, but watches the latest reply notice and shows a message with a button to
 * the ticket.
 */
import { useNavigator } from 'kovani_mobile_ui';
import { useEffect, useEffectEvent, useState } from 'react';
import { nowIso } from '../../core/time.ts';
import { call } from '../../screen_pieces/call.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import { TicketScreen } from './ticket-screen.tsx';

/** Says that the team has answered, wherever the user is. What came before the user is in the list. */
export function ReplyNotice() {
  const { push } = useNavigator();
  const { showMessage } = useFeedback();
  const notice = useRead(call.support.loadReplyNotice);
  // Starts at the moment of mounting, so notices found earlier stay silent.
  const [told, setTold] = useState(nowIso);

  const tell = useEffectEvent(() => {
    // ISO times in the same format sort as text. Moving `told` forward keeps one notice from being
    // announced twice.
    if (!notice || notice.foundAt <= told) return;
    setTold(notice.foundAt);
    showMessage(`Tim Kovani membalas laporan ${notice.number}.`, {
      seconds: 8,
      action: { label: 'Lihat', run: () => void push(<TicketScreen id={notice.number} />) },
    });
  });
  const foundAt = notice?.foundAt;
  // Only a new `foundAt` triggers this; the effect event reads the current `told` without being
  // run again by it.
  useEffect(() => {
    if (foundAt !== undefined) tell();
  }, [foundAt]);
  return null;
}
