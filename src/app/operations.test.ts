import { expect, test } from 'vitest';
import { rolePresets } from '../core/config/roles.ts';
import type { Caller, Door } from '../core/door.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { doors, runOperation } from './operations.ts';

/** Who may do what in a new store. An operation that is new, or gets another door, is written down here as well. */
const operationsFor: Record<string, string[]> = {
  anybody: [
    'app.loadRootState',
    'app.noteScreenError',
    'staff.listSignInUsers',
    'staff.signIn',
    'staff.signOut',
    'store.setUpStore',
  ],
  'signed-in': [
    'cash.canTakeCash',
    'cash.changeCashMode',
    'cash.checkCashModeSwitch',
    'cash.closeShiftByOwner',
    'cash.loadCashModeScreen',
    'cash.loadDrawerNotices',
    'cash.loadPaymentSettings',
    'cash.markCashModeChangeSeen',
    'cash.saveCashDisplaySettings',
    'cash.staffShiftOffer',
    'catalog.quoteCart',
    'directory.decidePendingPoint',
    'directory.loadPendingPoint',
    'directory.loadPointProposal',
    'directory.proposePendingPoint',
    'printing.loadDrawerTest',
    'printing.loadMobilePrinterSettings',
    'printing.loadTestPage',
    'printing.saveMobilePrinterSettings',
    'printing.setInviteFooterShown',
    'sales.deletePaymentProof',
    'sales.loadReceiptPreview',
    'sales.savePaymentProof',
    'staff.changeOwnPin',
    'staff.currentOutletAccess',
    'store.listOutletRows',
    'store.loadBusinessProfile',
  ],
  'OWNER ADMIN SUPERVISOR MANAGER CASHIER GUDANG': [
    'catalog.findVariantByCode',
    'catalog.loadInventoryList',
    'catalog.loadPackageDetail',
    'catalog.loadProductVariants',
    'catalog.loadVariantStockCard',
    'catalog.searchCatalogVariants',
    'customers.customerPriceGroups',
    'customers.customerVouchers',
    'customers.findCustomerWithSamePhone',
    'customers.findDuplicatePhoneCustomers',
    'customers.getCustomer',
    'customers.loadCustomerPicker',
    'customers.searchCustomers',
    'pos.findScannedCode',
    'pos.loadCashierCatalog',
  ],
  'OWNER ADMIN SUPERVISOR MANAGER CASHIER': [
    'cash.answerFirstCashQuestion',
    'cash.closeOwnShift',
    'cash.countDailyDrawer',
    'cash.loadDailyDrawerScreen',
    'cash.loadDrawerToday',
    'cash.loadShiftScreen',
    'cash.openShift',
    'cash.recordDrawerCash',
    'cash.skipCloseStoreReminderToday',
    'customers.createCustomer',
    'customers.quickCreateCustomer',
    'customers.updateCustomer',
    'pos.countHeldSales',
    'pos.deleteHeldSale',
    'pos.holdSale',
    'pos.listHeldSales',
    'pos.loadCartBill',
    'pos.loadCashierCart',
    'pos.restoreHeldSale',
    'pos.sellCart',
    'sales.fetchPaymentProofPhoto',
    'sales.loadRefundForm',
    'sales.loadRefundNote',
    'sales.loadSaleDetail',
    'sales.loadSalePaymentProofs',
    'sales.loadSaleReceipt',
    'sales.loadTransactions',
    'sales.loadVoidDialog',
    'sales.refundSale',
    'sales.requestSaleVoid',
    'sales.voidSale',
  ],
  'OWNER ADMIN SUPERVISOR MANAGER GUDANG': [
    'catalog.fillUnitCosts',
    'catalog.loadFormSupplier',
    'catalog.loadSupplierPrices',
    'catalog.lookupPurchaseBarcode',
    'catalog.newGoodsReceiptLine',
    'catalog.postStockAdjustment',
    'catalog.startGoodsReceiptForm',
  ],
  'OWNER ADMIN SUPERVISOR MANAGER': ['cash.listCashAccounts'],
  'OWNER ADMIN MANAGER': [
    'staff.createStaff',
    'staff.listRoles',
    'staff.loadActivityLog',
    'staff.loadStaffFormState',
    'staff.loadStaffList',
    'staff.saveRole',
    'staff.updateStaff',
  ],
  'OWNER ADMIN': [
    'cash.saveQrisPicture',
    'cash.updatePaymentSettings',
    'catalog.loadProductEditor',
    'catalog.saveProductForm',
    'store.saveBusinessProfile',
  ],
};

/** Some operations are open to all who are signed in and decide by themselves. This is what they refuse a mechanic. */
const refusedInside: Record<string, unknown[]> = {
  'cash.changeCashMode': ['SHIFT'],
  'cash.closeShiftByOwner': [],
  'cash.saveCashDisplaySettings': [{}],
  'directory.decidePendingPoint': [],
  'printing.setInviteFooterShown': [],
};

const operations = Object.entries<Door>(doors).flatMap(([room, door]) =>
  Object.entries(door).map(([name, { caller }]) => ({ name: `${room}.${name}`, caller })),
);

function whoPasses(caller: Caller): string {
  if (typeof caller === 'string') return caller;
  const roles = Object.entries(rolePresets).filter(([, { permissions }]) =>
    caller.some((key) => permissions.includes(key)),
  );
  return roles.map(([role]) => role).join(' ');
}

test('every operation is open to the roles that it is meant for, and to no other', () => {
  const meant = Object.entries(operationsFor).flatMap(([who, names]) => names.map((name) => [name, who]));
  const passing = operations.map(({ name, caller }) => [name, whoPasses(caller)]);
  expect(Object.fromEntries(passing)).toEqual(Object.fromEntries(meant));
});

test('every operation turns away who is not signed in, and who holds none of its rights', async () => {
  const store = openWorkshop();
  const { services, database } = store;
  const refusals = (called: typeof operations) =>
    Promise.all(
      called.map(({ name }) =>
        runOperation(services, name, refusedInside[name] ?? []).catch((error) => [name, error.code]),
      ),
    );
  const refusedWith = (code: string, called: typeof operations) => called.map(({ name }) => [name, code]);

  services.session = null;
  const forUsers = operations.filter(({ caller }) => caller !== 'anybody');
  expect(await refusals(forUsers)).toEqual(refusedWith('UNAUTHENTICATED', forUsers));

  database.execute("UPDATE roles SET permissions_json = '[]' WHERE system_role = 'PETUGAS'");
  workAs(store, addStaff(store, 'Budi', 'PETUGAS'));
  const forSome = forUsers.filter(({ name, caller }) => caller !== 'signed-in' || name in refusedInside);
  expect(await refusals(forSome)).toEqual(refusedWith('FORBIDDEN', forSome));
});
