import { appIdentity } from '../../core/identity.ts';
import { useLinks } from '../../screen_pieces/use-links.ts';

/** The number of the maker's team, which each maker gives the build; without one there is no chat to offer. */
export const supportWhatsAppNumber: string | undefined = import.meta.env.VITE_SUPPORT_WHATSAPP || undefined;

/** Opens a chat with the team; it knows then what it is about. */
export function useSupportChat(): (ticketNumber: string | null) => void {
  const { openWhatsAppChat } = useLinks();
  return (ticketNumber) => {
    const about =
      ticketNumber === null
        ? `saya ada kendala di aplikasi ${appIdentity.title} versi ${appIdentity.version}.`
        : `saya mau menanyakan tiket ${ticketNumber}.`;
    void openWhatsAppChat(supportWhatsAppNumber ?? '', `Halo tim Kovani, ${about}`);
  };
}
