import { forRight } from '../core/door.ts';
import { checkImport, rememberImportColumns, saveImport } from './import/import-run.ts';
import { loadImportSteps } from './import/import-steps.ts';
import { prepareImportBatch } from './import/prepare-import.ts';

export const operations = {
  ...forRight('settings.manage', {
    checkImport,
    loadImportSteps,
    prepareImportBatch,
    rememberImportColumns,
    saveImport,
  }),
};
