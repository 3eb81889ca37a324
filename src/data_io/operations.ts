import { forAnybody, forRight, forSignedIn } from '../core/door.ts';
import { backupDatabase } from './backup/backup-database.ts';
import { loadBackups, shareBackup } from './backup/backup-list.ts';
import { leaveForOtherStore, loadOwnContent } from './backup/leave-store.ts';
import { loadRestoreQuestion, restoreBackup } from './backup/restore-backup.ts';
import { loadOnlyHereSince, noteBackupSent } from './backup/sent-backups.ts';
import { exportAllData } from './export/export-all-data.ts';
import { loadImportGuide } from './import/guide/import-guide.ts';
import { exportImportTemplate } from './import/guide/import-template.ts';
import { checkImport, rememberImportColumns, saveImport } from './import/import-run.ts';
import { loadImportSteps } from './import/import-steps.ts';
import { prepareImportBatch } from './import/prepare-import.ts';
import { exportWrongRows } from './import/wrong-rows.ts';

export const operations = {
  // A device that can't be used until it is updated must still give its data away: these ask for a PIN themselves.
  ...forAnybody({
    loadBackups,
    makeBackup: (services) => backupDatabase(services),
    loadRestoreQuestion,
    noteBackupSent,
    restoreBackup,
    shareBackup,
  }),
  ...forSignedIn({ loadOnlyHereSince }),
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
  ...forRight('backup.manage', { exportAllData, leaveForOtherStore, loadOwnContent }),
};
