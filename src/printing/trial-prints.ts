import { businessInfoFor } from '../core/business-info.ts';
import { currentLocationIdOrNull } from '../core/location.ts';
import type { RequestContext } from '../core/request-context.ts';
import { printJob } from './printer-service.ts';
import { type ReadyDocument, type ReadyPrint, readyDocument } from './ready-document.ts';
import { drawerTestBytes } from './receipt-bytes.ts';
import { receiptLayout, receiptQrLine } from './receipt-lines.ts';

/** Shows on paper whether the printer takes the chosen width and draws QR codes. */
export function loadTestPage(context: RequestContext): ReadyDocument {
  const { database } = context;
  const { name } = businessInfoFor(database, currentLocationIdOrNull(database));
  return readyDocument(context, 'Halaman uji', (columns) => {
    const { centered, dashes } = receiptLayout(columns);
    return [
      ...centered(name, true, true),
      dashes,
      ...centered('Garis di atas harus selebar kertas dan tidak terpotong.'),
      receiptQrLine(name),
      ...centered('Kode QR di atas harus bisa dipindai.'),
    ];
  });
}

export function loadDrawerTest(context: RequestContext): ReadyPrint {
  const job = printJob(context, drawerTestBytes);
  return { job, doneText: `Perintah buka laci dikirim ke ${job.printerName ?? 'printer'}` };
}
