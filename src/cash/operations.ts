import { listCashAccounts } from './cash-accounts.ts';
import { recordDrawerCash } from './cash-movements.ts';
import { saveCashDisplaySettings } from './cash-settings.ts';
import { closeOwnShift, closeShiftByOwner, countDailyDrawer } from './drawer-count.ts';
import { cashInDailyDrawer, loadCashModeScreen, loadDailyDrawerScreen, loadShiftScreen } from './drawer-screens.ts';
import { answerFirstCashQuestion } from './first-cash.ts';
import { changeCashMode, checkCashModeSwitch } from './mode-change.ts';
import { openShift } from './open-shift.ts';
import { staffShiftOffer } from './staff-cash-advice.ts';

export const operations = {
  answerFirstCashQuestion,
  cashInDailyDrawer,
  changeCashMode,
  checkCashModeSwitch,
  closeOwnShift,
  closeShiftByOwner,
  countDailyDrawer,
  listCashAccounts,
  loadCashModeScreen,
  loadDailyDrawerScreen,
  loadShiftScreen,
  openShift,
  recordDrawerCash,
  saveCashDisplaySettings,
  staffShiftOffer,
};
export const openOperations = {};
