import { forRight, forSignedIn } from '../core/door.ts';
import { canTakeCash } from './booking-shift.ts';
import { listCashAccounts } from './cash-accounts.ts';
import { recordDrawerCash } from './cash-movements.ts';
import { saveCashDisplaySettings } from './cash-settings.ts';
import { closeOwnShift, closeShiftByOwner, countDailyDrawer } from './drawer-count.ts';
import { loadDrawersInUse } from './drawer-expenses.ts';
import { loadDrawerNotices, markCashModeChangeSeen, skipCloseStoreReminderToday } from './drawer-notices.ts';
import { loadCashModeScreen, loadDailyDrawerScreen, loadDrawerToday, loadShiftScreen } from './drawer-screens.ts';
import { answerFirstCashQuestion } from './first-cash.ts';
import { changeCashMode, checkCashModeSwitch } from './mode-change.ts';
import { openShift } from './open-shift.ts';
import { loadPaymentSettings } from './payment-screens.ts';
import { updatePaymentSettings } from './payment-settings.ts';
import { saveQrisPicture } from './qris-picture.ts';
import { loadShiftRecap } from './shift-recap.ts';
import { loadShortCount } from './short-count.ts';
import { staffShiftOffer } from './staff-cash-advice.ts';

export const operations = {
  ...forSignedIn({
    canTakeCash,
    changeCashMode,
    checkCashModeSwitch,
    closeShiftByOwner,
    loadCashModeScreen,
    loadDrawerNotices,
    loadPaymentSettings,
    markCashModeChangeSeen,
    saveCashDisplaySettings,
    staffShiftOffer,
  }),
  ...forRight('shift.manage', {
    answerFirstCashQuestion,
    closeOwnShift,
    countDailyDrawer,
    openShift,
    recordDrawerCash,
    skipCloseStoreReminderToday,
  }),
  ...forRight(['shift.manage', 'sales.checkout'], {
    loadDailyDrawerScreen,
    loadDrawerToday,
    loadShiftRecap,
    loadShiftScreen,
  }),
  ...forRight('finance.manage', { loadShortCount }),
  ...forRight(['finance.view', 'finance.manage'], { listCashAccounts }),
  // Whoever books money that may lie in a drawer is asked whose.
  ...forRight(['shift.manage', 'sales.checkout', 'purchasing.manage', 'finance.manage', 'commissions.manage'], {
    loadDrawersInUse,
  }),
  ...forRight('settings.manage', { saveQrisPicture, updatePaymentSettings }),
};
