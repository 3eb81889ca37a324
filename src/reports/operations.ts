import { forAllRights, forRight, forSignedIn } from '../core/door.ts';
import { compareBranches, exportBranchComparison } from './branch-comparison.ts';
import { dailyReportFigures } from './daily-figures.ts';
import { saveDailyEmailSettings } from './daily-mail-settings.ts';
import { loadDayClose, printDayClose } from './day-close.ts';
import { exportDrawerRecap, loadDrawerRecap, printDrawerRecap } from './drawer-recap.ts';
import { checkMailCanGoOut, loadDailyEmailPage, sendSampleDailyReport } from './send-daily-mail.ts';
import { buildWorkshopReport } from './workshop-report.ts';
import { exportWorkshopReport } from './workshop-report-file.ts';

export const operations = {
  ...forRight('reports.view', {
    checkMailCanGoOut,
    compareBranches,
    dailyReportFigures,
    exportBranchComparison,
    loadDailyEmailPage,
    loadDayClose,
    printDayClose,
  }),
  ...forAllRights(['reports.view', 'services.operate'], { buildWorkshopReport, exportWorkshopReport }),
  // They decide by themselves: who leads the workshop sees its drawers too.
  ...forSignedIn({ exportDrawerRecap, loadDrawerRecap, printDrawerRecap }),
  ...forRight('settings.manage', { saveDailyEmailSettings, sendSampleDailyReport }),
};
