import { whatsAppLink } from '../core/contact-links.ts';
import { AppError } from '../core/errors.ts';
import { type GeoPoint, mapAddress } from '../core/places/geo-point.ts';
import { openLink } from '../platform/browser/links.ts';
import { useFeedback } from './feedback.tsx';

/** Ways out of the app. Each tells the user when the device can't follow them. */
export function useLinks() {
  const { showMessage, showError } = useFeedback();
  return {
    /** For telephone, map and chat links; `what` names the app that is wanted, such as "telepon". */
    openExternalLink: async (link: string, what: string) => {
      if (!(await openLink(link))) showMessage(`Tidak bisa membuka ${what} di HP ini`);
    },
    /** The text stands in the chat, ready to be sent. Gives whether it came up. */
    openWhatsAppChat: async (phone: string, text: string): Promise<boolean> => {
      const isOpen = await openLink(whatsAppLink(phone, text));
      if (!isOpen) showError(new AppError('WA', 'WhatsApp tidak bisa dibuka di HP ini'));
      return isOpen;
    },
    openWebPage: async (address: string) => {
      if (await openLink(address)) return;
      showError(new AppError('LINK', `Tidak bisa membuka ${address}. Buka alamat itu di browser.`));
    },
    /** Android hands the address to its map app. A "geo:" link would spend the tap, and elsewhere lead nowhere. */
    openMapPoint: async ({ latE6, lngE6 }: GeoPoint) => {
      if (await openLink(mapAddress(latE6, lngE6))) return;
      showError(new AppError('NO_MAP', 'Tidak ada aplikasi peta atau browser untuk membuka titik ini'));
    },
  };
}
