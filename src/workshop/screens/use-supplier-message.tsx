import { useNavigator } from 'kovani_mobile_ui';
import { call } from '../../screen_pieces/call.ts';
import { TextDialog } from '../../screen_pieces/text-dialog.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import { useLinks } from '../../screen_pieces/use-links.ts';

/** Asks a supplier for all that was ordered there and hasn't come. */
export function useSupplierMessage() {
  const { showDialog } = useNavigator();
  const { openWhatsAppChat } = useLinks();
  return useAction(async (supplierId: string) => {
    const { text, phone } = await call.workshop.supplierOrderMessage(supplierId);
    if (phone) await openWhatsAppChat(phone, text);
    else
      await showDialog(
        <TextDialog
          title="Pesanan ke supplier"
          text={text}
          hint="Supplier belum punya nomor HP — salin pesan ini atau telepon langsung."
        />,
      );
  });
}
