import { openLink } from '../../platform/browser/links.ts';
import { AppError } from '../errors.ts';
import { useFeedback } from './feedback.tsx';

/** Ways out of the app. Each tells the user when the device can't follow them. */
export function useLinks() {
  const { showMessage, showError } = useFeedback();
  return {
    /** For telephone, map and chat links; `what` names the app that is wanted, such as "telepon". */
    openExternalLink: async (link: string, what: string) => {
      if (!(await openLink(link))) showMessage(`Tidak bisa membuka ${what} di HP ini`);
    },
    openWebPage: async (address: string) => {
      if (await openLink(address)) return;
      showError(new AppError('LINK', `Tidak bisa membuka ${address}. Buka alamat itu di browser.`));
    },
  };
}
