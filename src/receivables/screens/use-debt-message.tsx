import { useNavigator } from 'kovani_mobile_ui';
import { whatsAppLink } from '../../core/contact-links.ts';
import { hasCode } from '../../core/errors.ts';
import { openLink } from '../../platform/browser/links.ts';
import { shareText } from '../../platform/browser/share.ts';
import { ConfirmDialog } from '../../screen_pieces/confirm-dialog.tsx';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { type Action, useAction } from '../../screen_pieces/use-action.ts';

interface DebtMessage {
  text: string;
  /** Null for who has none that WhatsApp would find. */
  phone: string | null;
}

/**
 * Writes a message to a debtor and opens WhatsApp with it, or another app. What quiet hours hold back goes when the user
 * wants it all the same.
 */
export function useDebtMessage(prepare: (inQuietHours: boolean) => Promise<DebtMessage>): Action<[], void> {
  const { showDialog } = useNavigator();
  const { showMessage } = useFeedback();

  const prepareAtAnyHour = async (): Promise<DebtMessage | null> => {
    try {
      return await prepare(false);
    } catch (error) {
      if (!hasCode(error, 'QUIET')) throw error;
      const isWanted = await showDialog<boolean>(
        <ConfirmDialog
          title={(error as Error).message}
          cancelLabel="Nanti saja"
          confirmLabel="Tetap kirim"
          ids={{ confirm: 'receivable-quiet-send' }}
        />,
      );
      return isWanted ? prepare(true) : null;
    }
  };

  const share = async (text: string) => {
    const shared = await shareText({ subject: 'Pesan', text });
    if (shared === 'copied') showMessage('Pesan disalin. Tempel di WhatsApp atau aplikasi lain.');
  };

  return useAction(async () => {
    const message = await prepareAtAnyHour();
    if (!message) return;
    const { phone, text } = message;
    if (phone === null) return share(text);
    if (await openLink(whatsAppLink(phone, text))) return;
    showMessage('WhatsApp tidak bisa dibuka di HP ini');
    // It counts as sent, and the next one may have to wait for a day. Sharing needs a tap of its own.
    const isShared = await showDialog<boolean>(
      <ConfirmDialog title="Kirim lewat aplikasi lain?" text={text} cancelLabel="Tutup" confirmLabel="Bagikan" />,
    );
    if (isShared) await share(text);
  });
}
