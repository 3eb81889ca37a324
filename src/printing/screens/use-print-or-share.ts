import { useClosed } from 'kovani_mobile_ui';
import { BrowserPrinterPort } from '../../platform/browser/printer.ts';
import { shareText } from '../../platform/browser/share.ts';
import { call } from '../../screen_pieces/call.ts';
import { reportError } from '../../screen_pieces/error-reports.ts';
import { useFeedback } from '../../screen_pieces/feedback.tsx';
import { type Action, useAction } from '../../screen_pieces/use-action.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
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

interface PrintOrShare<Args extends unknown[]> extends Action<Args, void> {
  /** Shares the text in any case. */
  share: Action<Args, void>['run'];
}

/** Prints a document where a printer is set, and otherwise shares it as text. */
export function usePrintOrShare<Args extends unknown[]>(
  makeDocument: (...args: Args) => Promise<ReadyDocument>,
): PrintOrShare<Args> {
  const { showMessage } = useFeedback();
  const closed = useClosed();

  /** Printers take their time. Who has gone on to the next customer isn't held up by what became of the last receipt. */
  const send = async ({ job, doneText }: ReadyPrint, paper: string) => {
    try {
      await printJobs.sendPrintJob(job);
      if (!closed.aborted) showMessage(doneText);
    } catch (error) {
      if (!closed.aborted) throw error;
      reportError('shown', error);
      showMessage(`${paper} belum keluar. Periksa printer, lalu cetak ulang.`);
    }
  };

  const { run, busy } = useAction(async (shareOnly: boolean, ...args: Args) => {
    const { print, ...text } = await makeDocument(...args);
    if (print && printJobs.isSupported && !shareOnly) {
      await send(print, text.subject);
    } else if ((await shareText(text)) === 'copied') {
      showMessage(`${text.subject} disalin. Tempel di WhatsApp atau aplikasi lain.`);
    }
  });
  return { busy, run: (...args) => run(false, ...args), share: (...args) => run(true, ...args) };
}
