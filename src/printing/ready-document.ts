import type { RequestContext } from '../core/request-context.ts';
import type { SharedText } from '../platform/share.ts';
import type { PrintJob } from './print-jobs.ts';
import { loadMobilePrinterSettings, printLines, printTextLines } from './printer-service.ts';
import { printedOnMessage, receiptColumns } from './printer-settings.ts';
import type { ReceiptLine } from './receipt-lines.ts';

/** A job for the printer that is set, and what the user reads when it is done. */
export interface ReadyPrint {
  job: PrintJob;
  doneText: string;
}

/** A document as screens get it: they print it or, where there is no printer, share its text. */
export interface ReadyDocument extends SharedText {
  /** Null while no printer is set. */
  print: ReadyPrint | null;
}

interface DocumentOptions {
  /** What messages call the document; its title by default. */
  name?: string;
  kickDrawer?: boolean;
}

export function readyDocument(
  context: RequestContext,
  title: string,
  buildLines: (columns: number) => readonly ReceiptLine[],
  { name = title, kickDrawer = false }: DocumentOptions = {},
): ReadyDocument {
  const printer = loadMobilePrinterSettings(context);
  const lines = buildLines(receiptColumns(printer));
  const doneText = printedOnMessage(printer, name);
  return {
    ...printTextLines(context, lines, title),
    print: doneText === null ? null : { job: printLines(context, lines, kickDrawer), doneText },
  };
}
