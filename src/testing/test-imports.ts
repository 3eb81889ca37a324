import type { ImportResult } from '../data_io/import/import-run.ts';
import type { ImportStep } from '../data_io/import/import-steps.ts';
import type { TestStore } from './test-store.ts';

/** Brings a file in as its user would, with its columns paired by the app: what the preview says of it. */
export async function previewImport({ call }: TestStore, step: ImportStep, csv: string) {
  const batch = await call.dataIo.prepareImportBatch(step, 'data.csv', Uint8Array.from(Buffer.from(csv)));
  return { batch, ...(await call.dataIo.checkImport(batch)) };
}

export async function importFile(store: TestStore, step: ImportStep, csv: string): Promise<ImportResult> {
  const { batch } = await previewImport(store, step, csv);
  return store.call.dataIo.saveImport(batch);
}
