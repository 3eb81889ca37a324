import { afterHearingShifts } from '../cash/hear-shifts.ts';
import { forRight } from '../core/door.ts';
import { loadCommissionReport } from './commission-report.ts';
import { deleteCommissionRule, saveCommissionRule } from './commission-rules.ts';
import { loadCommissionSlip } from './commission-slip.ts';
import { payCommission } from './pay-commission.ts';
import { listCommissionPayouts } from './payout-list.ts';
import { loadCommissionRules } from './rules-page.ts';
import { loadStaffCommission } from './staff-commission.ts';
import { voidCommissionPayout } from './void-payout.ts';

export const operations = {
  ...forRight('commissions.manage', {
    deleteCommissionRule,
    listCommissionPayouts,
    loadCommissionReport,
    loadCommissionRules,
    loadCommissionSlip,
    loadStaffCommission,
    payCommission: afterHearingShifts(payCommission),
    saveCommissionRule,
    voidCommissionPayout: afterHearingShifts(voidCommissionPayout),
  }),
};
