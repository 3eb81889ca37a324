import { forRight } from '../core/door.ts';
import { loadImportGuide } from './import/guide/import-guide.ts';
import { exportImportTemplate } from './import/guide/import-template.ts';
import { checkImport, rememberImportColumns, saveImport } from './import/import-run.ts';
import { loadImportSteps } from './import/import-steps.ts';
import { prepareImportBatch } from './import/prepare-import.ts';
import { exportWrongRows } from './import/wrong-rows.ts';

export const operations = {
  ...forRight('settings.manage', {
    checkImport,
    exportImportTemplate,
    exportWrongRows,
    loadImportGuide,
    loadImportSteps,
    prepareImportBatch,
    rememberImportColumns,
    saveImport,
  }),
};
