import { forRight } from '../core/door.ts';
import { loadCustomerDetail } from './customer-detail.ts';
import { loadCustomerForm } from './customer-form.ts';
import { loadCustomerList } from './customer-list.ts';
import { createCustomer, quickCreateCustomer, updateCustomer } from './customer-save.ts';
import { findCustomerByNameAlone, searchCustomers } from './customer-search.ts';
import { getCustomer } from './customer-view.ts';
import { customerVouchers } from './loyalty/loyalty-vouchers.ts';
import { registerMember } from './loyalty/membership.ts';
import { pointsHistory } from './loyalty/points-history.ts';
import { loadPointsProgramme, savePointsProgramme } from './loyalty/points-programme.ts';
import { redeemPointsToBalance } from './loyalty/points-to-balance.ts';
import { loadRedeemDialog } from './loyalty/redeem-dialog.ts';
import { redeemReward } from './loyalty/reward-desk.ts';
import { loadMergeDialog } from './merge-dialog.ts';

import { mergeWhenOnline } from './merge-when-online.ts';
import { findCustomerWithSamePhone, findDuplicatePhoneCustomers } from './same-phone.ts';
import { topUpCustomerCredit } from './top-up/top-up.ts';
import { loadTopupForm } from './top-up/top-up-presets.ts';
import { loadTopupReceipt } from './top-up/top-up-receipt.ts';

export const operations = {
  ...forRight('customers.view', {
    customerVouchers,
    findCustomerByNameAlone,
    findCustomerWithSamePhone,
    findDuplicatePhoneCustomers,
    getCustomer,
    loadCustomerDetail,
    loadCustomerList,
    loadTopupForm,
    loadTopupReceipt,
    pointsHistory,
    searchCustomers,
    topUpCustomerCredit, // refuses in its own words who may not take money
  }),
  ...forRight('customers.manage', {
    createCustomer,
    loadCustomerForm,
    loadMergeDialog,
    mergeWhenOnline, // the same for who may not move balances
    quickCreateCustomer,
    registerMember,
    updateCustomer,
  }),
  ...forRight('sales.checkout', { redeemPointsToBalance, redeemReward }),
  ...forRight(['customers.view', 'sales.checkout'], { loadRedeemDialog }),
  ...forRight('settings.manage', { loadPointsProgramme, savePointsProgramme }),
};
