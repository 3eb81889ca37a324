import { forRight } from '../core/door.ts';
import { loadCustomerPicker } from './customer-picker.ts';
import { createCustomer, customerPriceGroups, quickCreateCustomer, updateCustomer } from './customer-save.ts';
import { searchCustomers } from './customer-search.ts';
import { getCustomer } from './customer-view.ts';
import { customerVouchers } from './loyalty/loyalty-vouchers.ts';
import { findCustomerWithSamePhone, findDuplicatePhoneCustomers } from './same-phone.ts';
import { topUpCustomerCredit } from './top-up/top-up.ts';
import { loadTopupForm } from './top-up/top-up-presets.ts';
import { loadTopupReceipt } from './top-up/top-up-receipt.ts';

export const operations = {
  ...forRight('customers.view', {
    customerVouchers,
    findCustomerWithSamePhone,
    findDuplicatePhoneCustomers,
    getCustomer,
    loadCustomerPicker,
    loadTopupForm,
    loadTopupReceipt,
    searchCustomers,
    topUpCustomerCredit, // refuses in its own words who may not take money
  }),
  ...forRight('customers.manage', { createCustomer, quickCreateCustomer, updateCustomer }),
  ...forRight('catalog.view', { customerPriceGroups }),
};
