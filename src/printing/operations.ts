import { loadMobilePrinterSettings, saveMobilePrinterSettings } from './printer-service.ts';

export const operations = { loadMobilePrinterSettings, saveMobilePrinterSettings };
export const openOperations = {};
