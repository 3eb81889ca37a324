import { forSignedIn } from '../core/door.ts';
import { setInviteFooterShown } from './invite-footer.ts';
import { loadMobilePrinterSettings, saveMobilePrinterSettings } from './printer-service.ts';
import { loadDrawerTest, loadTestPage } from './trial-prints.ts';

export const operations = {
  ...forSignedIn({
    loadDrawerTest,
    loadMobilePrinterSettings,
    loadTestPage,
    saveMobilePrinterSettings,
    setInviteFooterShown,
  }),
};
