import { loadCustomerPicker } from './customer-picker.ts';
import { createCustomer, customerPriceGroups, quickCreateCustomer, updateCustomer } from './customer-save.ts';
import { searchCustomers } from './customer-search.ts';
import { getCustomer } from './customer-view.ts';
import { customerVouchers } from './loyalty/loyalty-vouchers.ts';
import { findCustomerWithSamePhone, findDuplicatePhoneCustomers } from './same-phone.ts';

export const operations = {
  loadCustomerPicker,
  findCustomerWithSamePhone,
  quickCreateCustomer,
  createCustomer,
  updateCustomer,
  getCustomer,
  searchCustomers,
  findDuplicatePhoneCustomers,
  customerPriceGroups,
  customerVouchers,
};
