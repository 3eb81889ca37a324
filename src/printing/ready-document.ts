import type { RequestContext } from '../core/request-context.ts';
import type { SharedText } from '../platform/share.ts';
import { appendInviteFooter } from './invite-footer.ts';
import type { PrintJob } from './print-jobs.ts';
import { loadMobilePrinterSettings, printLines } from './printer-service.ts';
import { printedOnMessage, receiptColumns } from './printer-settings.ts';
import { type ReceiptLine, receiptMessage } from './receipt-lines.ts';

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
  /** A customer takes it along: the invitation footer stands below it. */
  forCustomer?: boolean;
}

export function readyDocument(
  context: RequestContext,
  title: string,
  buildLines: (columns: number) => readonly ReceiptLine[],
  { name = title, kickDrawer = false, forCustomer = false }: DocumentOptions = {},
): ReadyDocument {
  const printer = loadMobilePrinterSettings(context);
  const columns = receiptColumns(printer);
  const lines = buildLines(columns);
  const linesFor = (surface: 'struk' | 'teks') =>
    forCustomer ? appendInviteFooter(context, lines, surface, columns) : lines;
  const doneText = printedOnMessage(printer, name);
  return {
    subject: title,
    text: receiptMessage(linesFor('teks')),
    print: doneText === null ? null : { job: printLines(context, linesFor('struk'), kickDrawer), doneText },
  };
}
