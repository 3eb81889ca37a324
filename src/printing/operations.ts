import { loadMobilePrinterSettings, saveMobilePrinterSettings } from './printer-service.ts';
import { loadDrawerTest, loadTestPage } from './trial-prints.ts';

export const operations = { loadDrawerTest, loadMobilePrinterSettings, loadTestPage, saveMobilePrinterSettings };
