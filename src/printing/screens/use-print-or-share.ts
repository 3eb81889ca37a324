import { useClosed } from 'kovani_mobile_ui';
import { call } from '../../core/screens/call.ts';
import { reportError } from '../../core/screens/error-reports.ts';
import { useFeedback } from '../../core/screens/feedback.tsx';
import { type Action, useAction } from '../../core/screens/use-action.ts';
import { useRead } from '../../core/screens/use-read.ts';
import { BrowserPrinterPort } from '../../platform/browser/printer.ts';
import { shareText } from '../../platform/browser/share.ts';
import { PrintJobs } from '../print-jobs.ts';
import { hasPrinter } from '../printer-settings.ts';
import type { ReadyDocument, ReadyPrint } from '../ready-document.ts';

/** The whole app's way to its printer, which takes one job after the other. */
export const printJobs = new PrintJobs(new BrowserPrinterPort());

/** Undefined until it is known. */
export function useCanPrint(): boolean | undefined {
  const settings = useRead(call.printing.loadMobilePrinterSettings);
  return settings && printJobs.isSupported && hasPrinter(settings);
}

/** Prints a document where a printer is set, and otherwise shares it as text; `run(true)` shares it in any case. */
export function usePrintOrShare(makeDocument: () => Promise<ReadyDocument>): Action<[shareOnly?: boolean], void> {
  const { showMessage } = useFeedback();
  const closed = useClosed();

  /** Printers take their time. Who has gone on to the next customer isn't held up by what became of the last receipt. */
  const send = async ({ job, doneText }: ReadyPrint) => {
    try {
      await printJobs.sendPrintJob(job);
      if (!closed.aborted) showMessage(doneText);
    } catch (error) {
      if (!closed.aborted) throw error;
      reportError('shown', error);
      showMessage('Cetakan tadi belum keluar. Periksa printer, lalu cetak ulang.');
    }
  };

  return useAction(async (shareOnly = false) => {
    const { print, ...text } = await makeDocument();
    if (print && printJobs.isSupported && !shareOnly) {
      await send(print);
    } else if ((await shareText(text)) === 'copied') {
      showMessage('Teks disalin. Tempel di WhatsApp atau aplikasi lain.');
    }
  });
}
