/*
 * Guards the access rules of every operation from two sides. The hand-written table of who may
 * call what is compared with the callers declared on the doors, after both are flattened to names
 * of the form room.operation. Then the operations themselves are called through runOperation,
 * first without a session and then as a user without rights, and each must fail with the expected
 * code. A last test changes the user while an export is under way. The flattened list is shared by
 * the first two tests, so a new operation is covered as soon as it has a door.
 */
import { expect, test } from 'vitest';
import { rolePresets } from '../core/config/roles.ts';
import type { Caller, Door } from '../core/door.ts';
import { addStaff, workAs } from '../testing/test-staff.ts';
import { openWorkshop } from '../testing/test-store.ts';
import { type Doors, doors, runOperation } from './operations.ts';

/** Who may do what in a new store, room by room. An operation that is new, or gets another door, is written down here. */
const operationsFor: Record<keyof Doors, Record<string, string[]>> = {
  app: {
    anybody: ['dropDraft', 'keepDraft', 'loadDraft', 'loadRootState', 'noteScreenError'],
  },
  sync: {
    anybody: ['loadSyncStatus', 'syncNow'],
    'signed-in': [
      'loadLastMessageError',
      'loadLongUnsent',
      'loadMessageCounts',
      'loadPushKey',
      'loadWhatsAppSettings',
      'sendPushToken',
    ],
    'OWNER ADMIN': [
      'comeBackByCode',
      'disableSync',
      'enableSync',
      'isStoreOnServer',
      'loadStoreDevices',
      'makeJoinCode',
      'removeStoreDevice',
      'reopenStore',
      'resendFailedMessages',
      'saveWhatsAppSettings',
    ],
  },
  printing: {
    'signed-in': [
      'loadDrawerTest',
      'loadMobilePrinterSettings',
      'loadTestPage',
      'saveMobilePrinterSettings',
      'setInviteFooterShown',
    ],
  },
  staff: {
    'signed-in': ['changeOwnPin', 'currentOutletAccess'],
    'OWNER ADMIN MANAGER': [
      'createStaff',
      'listRoles',
      'loadActivityLog',
      'loadStaffFormState',
      'loadStaffList',
      'saveRole',
      'updateStaff',
    ],
    anybody: ['listOwnersForNewPin', 'listSignInUsers', 'listSwitchedOffUsers', 'renewOwnerPin', 'signIn', 'signOut'],
  },
  store: {
    'OWNER ADMIN': [
      'archiveOutlet',
      'loadOutletForm',
      'moveDeviceOutlet',
      'restoreOutlet',
      'saveBusinessProfile',
      'saveOutlet',
      'setOutletActive',
    ],
    anybody: ['chooseDeviceOutlet', 'isLetIn', 'joinStore', 'listOpenStores', 'showJoinCode'],
    'signed-in': ['listBranchChoices', 'loadBusinessProfile', 'loadOutletList'],
  },
  inventory: {
    'OWNER ADMIN SUPERVISOR MANAGER CASHIER GUDANG': [
      'getStockOpname',
      'listStockOpnames',
      'listStockTransfers',
      'loadStockTransfer',
    ],
    'OWNER ADMIN SUPERVISOR MANAGER GUDANG': [
      'cancelStockOpname',
      'createStockOpname',
      'postStockOpname',
      'receiveStockTransfer',
      'saveOpnameCounts',
    ],
    'OWNER ADMIN': ['cancelStockTransfer', 'createStockTransfer', 'sendStockTransfer'],
  },
  catalog: {
    'OWNER ADMIN SUPERVISOR MANAGER GUDANG': ['postStockAdjustment'],
    'OWNER ADMIN SUPERVISOR MANAGER CASHIER GUDANG': [
      'findVariantByCode',
      'loadCountableGoods',
      'loadInventoryList',
      'loadPackageDetail',
      'loadProductVariants',
      'loadTransferableGoods',
      'loadVariantStockCard',
      'lookupPurchaseBarcode',
      'searchCatalogVariants',
    ],
    'OWNER ADMIN': ['loadProductEditor', 'saveProductForm'],
    'signed-in': ['quoteCart'],
  },
  cash: {
    'OWNER ADMIN SUPERVISOR MANAGER CASHIER': [
      'answerFirstCashQuestion',
      'closeOwnShift',
      'countDailyDrawer',
      'loadDailyDrawerScreen',
      'loadDrawerToday',
      'loadShiftRecap',
      'loadShiftScreen',
      'openShift',
      'recordDrawerCash',
      'skipCloseStoreReminderToday',
    ],
    'signed-in': [
      'canTakeCash',
      'changeCashMode',
      'checkCashModeSwitch',
      'closeShiftByOwner',
      'loadCashModeScreen',
      'loadDrawerNotices',
      'loadPaymentSettings',
      'markCashModeChangeSeen',
      'saveCashDisplaySettings',
      'staffShiftOffer',
    ],
    'OWNER ADMIN SUPERVISOR MANAGER': ['listCashAccounts'],
    'OWNER ADMIN SUPERVISOR MANAGER CASHIER GUDANG': ['loadDrawersInUse'],
    'OWNER ADMIN': ['loadShortCount', 'saveQrisPicture', 'updatePaymentSettings'],
  },
  finance: {
    'OWNER ADMIN SUPERVISOR MANAGER CASHIER': [
      'depositToCompanyCash',
      'fetchExpenseReceipt',
      'loadExpenseForm',
      'loadExpenses',
      'loadOutletCash',
      'receiveCourierDeposit',
      'recordExpense',
      'sendExpenseReceipt',
    ],
    'OWNER ADMIN SUPERVISOR MANAGER': ['exportCashBook', 'loadCashBook'],
    'OWNER ADMIN': ['loadExpenseCategories', 'saveExpenseCategories', 'transferBetweenAccounts', 'voidExpense'],
  },
  customers: {
    'OWNER ADMIN SUPERVISOR MANAGER CASHIER': [
      'createCustomer',
      'loadCustomerForm',
      'loadMergeDialog',
      'mergeWhenOnline',
      'quickCreateCustomer',
      'redeemPointsToBalance',
      'redeemReward',
      'registerMember',
      'updateCustomer',
    ],
    'OWNER ADMIN SUPERVISOR MANAGER CASHIER GUDANG': [
      'customerVouchers',
      'findCustomerByNameAlone',
      'findCustomerWithSamePhone',
      'findDuplicatePhoneCustomers',
      'getCustomer',
      'loadCustomerDetail',
      'loadCustomerList',
      'loadRedeemDialog',
      'loadTopupForm',
      'loadTopupReceipt',
      'pointsHistory',
      'searchCustomers',
      'topUpCustomerCredit',
    ],
    'OWNER ADMIN': ['loadPointsProgramme', 'savePointsProgramme'],
  },
  purchasing: {
    'OWNER ADMIN SUPERVISOR MANAGER GUDANG': [
      'chooseReceiptSupplier',
      'listGoodsReceipts',
      'listReorderSuggestions',
      'loadGoodsReceiptDetail',
      'loadSupplierDetail',
      'loadSupplierList',
      'pickReceiptGoods',
      'scanReceiptGoods',
      'searchSuppliers',
      'startGoodsReceiptForm',
    ],
    'OWNER ADMIN GUDANG': [
      'deleteSupplier',
      'findPaidBefore',
      'findReceiptOfBill',
      'isReceiptPosted',
      'postGoodsReceipt',
      'saveSupplier',
      'setSupplierActive',
    ],
    'OWNER ADMIN SUPERVISOR MANAGER': ['getPayableDetail', 'listPayables'],
    'OWNER ADMIN': ['loadPaymentAccounts', 'recordPayablePayment'],
  },
  receivables: {
    'OWNER ADMIN SUPERVISOR MANAGER': ['getReceivableDetail', 'listReceivables', 'pendingDebtLinkRequests'],
    'OWNER ADMIN': [
      'addReceivableNote',
      'decideTransferProof',
      'eraseCustomer',
      'eraseDebtContactData',
      'markDebtDiscussed',
      'payReceivable',
      'prepareReceivableReminder',
      'shareCustomerDebtLink',
    ],
  },
  pos: {
    'OWNER ADMIN SUPERVISOR MANAGER CASHIER': [
      'countHeldSales',
      'deleteHeldSale',
      'findPostedSale',
      'holdSale',
      'listHeldSales',
      'loadCartBill',
      'loadCashierCart',
      'restoreHeldSale',
      'sellCart',
    ],
    'OWNER ADMIN SUPERVISOR MANAGER CASHIER GUDANG': ['findScannedCode', 'loadCashierCatalog'],
  },
  sales: {
    'signed-in': ['deletePaymentProof', 'loadReceiptPreview', 'savePaymentProof'],
    'OWNER ADMIN SUPERVISOR MANAGER': ['declineSaleVoid', 'markPaymentReceived'],
    'OWNER ADMIN SUPERVISOR MANAGER CASHIER': [
      'fetchPaymentProofPhoto',
      'loadRefundForm',
      'loadRefundNote',
      'loadSaleDetail',
      'loadSalePaymentProofs',
      'loadSaleReceipt',
      'loadTransactions',
      'loadVoidDialog',
      'refundSale',
      'requestSaleVoid',
      'voidSale',
    ],
  },
  priceList: {
    'OWNER ADMIN SUPERVISOR MANAGER CASHIER GUDANG': ['loadPriceList'],
    'OWNER ADMIN': ['saveServicePackage'],
    'OWNER ADMIN SUPERVISOR MANAGER': [
      'loadItemWarranty',
      'loadPartWarranties',
      'loadServicePackage',
      'savePackageParts',
      'setItemWarranty',
    ],
  },
  serviceOrders: {
    'OWNER ADMIN SUPERVISOR MANAGER CASHIER PETUGAS': [
      'acceptOrderTransfer',
      'addOrderPhoto',
      'cancelOrderTransfer',
      'changeOrderCustomer',
      'changeOrderLines',
      'changeServiceOrderStatus',
      'changeVehicleOwner',
      'correctPlate',
      'deleteOrderPhoto',
      'editVehicle',
      'fetchOrderPhoto',
      'loadNewWork',
      'loadOrderList',
      'loadPickupBill',
      'namelessOrders',
      'noteCustomerTold',
      'noteWorkDone',
      'pickUpOrder',
      'searchVehicles',
      'sendOrderTransfer',
      'vehicleServiceHistory',
      'prepareTrackLinkMessage',
      'receiveDownPayment',
      'sendPickupNotice',
      'trackLinkStatus',
    ],
    'OWNER ADMIN SUPERVISOR MANAGER': ['fetchPhotoUsage', 'loadPhotoStorage'],
  },
  workshop: {
    'OWNER ADMIN SUPERVISOR MANAGER CASHIER PETUGAS': [
      'addInspectionPhoto',
      'approvalLinkStatus',
      'approveEstimate',
      'cancelWorkshopOrder',
      'changeWorkshopDetails',
      'claimableLines',
      'createProductClaim',
      'createWarrantyClaim',
      'dueServiceReminders',
      'findingsToEstimate',
      'groupOrdersByBay',
      'lastOdometer',
      'loadInspection',
      'loadIntakeDone',
      'loadIntakeStart',
      'loadJobCard',
      'loadKeyTag',
      'loadMyBoard',
      'loadPartOrderStart',
      'loadServiceOrder',
      'loadWorkOrder',
      'loadWorkshopBoard',
      'lookUpPlate',
      'markPartsFitted',
      'markSpecialPartArrived',
      'miscLineVariant',
      'missingParts',
      'newLinkApprovalNotices',
      'newestLinkAnswer',
      'noteReminderSent',
      'orderSpecialPart',
      'postVehicleIntake',
      'prepareEstimateSending',
      'priceFinding',
      'queuePartArrivedNotice',
      'recordFinding',
      'recordLineDecisions',
      'requestOrderCancel',
      'requestPartsForOrder',
      'saveInspectionGrades',
      'saveNextService',
      'sendServiceReminder',
      'setOrderBay',
      'splitLine',
      'workshopMechanics',
    ],
    'OWNER ADMIN SUPERVISOR MANAGER CASHIER GUDANG': [
      'createPartFromOrder',
      'expandServicePackage',
      'linesForVehicle',
      'loadLinePicker',
    ],
    'OWNER ADMIN MANAGER': ['unfinishedWorkOf'],
    'OWNER ADMIN SUPERVISOR MANAGER': [
      'loadStampCard',
      'saveStampCard',
      'saveWorkshopSettings',
      'setAutoReminder',
      'setKeepPhotos',
      'setWorkshopMode',
    ],
    'OWNER ADMIN SUPERVISOR MANAGER CASHIER': [
      'loadServiceReceipt',
      'supplierOrderMessage',
      'waitingSpecialOrderLines',
    ],
    'signed-in': ['countDueVehicles', 'loadWorkshopHome', 'loadWorkshopSettings'],
    anybody: ['setUpWorkshop'],
  },
  commissions: {
    'OWNER ADMIN SUPERVISOR MANAGER': [
      'deleteCommissionRule',
      'listCommissionPayouts',
      'loadCommissionReport',
      'loadCommissionRules',
      'loadCommissionSlip',
      'loadStaffCommission',
      'payCommission',
      'saveCommissionRule',
      'voidCommissionPayout',
    ],
  },
  reports: {
    'OWNER ADMIN SUPERVISOR MANAGER': [
      'buildWorkshopReport',
      'checkMailCanGoOut',
      'compareBranches',
      'dailyReportFigures',
      'exportBranchComparison',
      'exportWorkshopReport',
      'loadDailyEmailPage',
      'loadDayClose',
      'printDayClose',
    ],
    'OWNER ADMIN': ['saveDailyEmailSettings', 'sendSampleDailyReport'],
    'signed-in': ['exportDrawerRecap', 'loadDrawerRecap', 'printDrawerRecap'],
  },
  dataIo: {
    'OWNER ADMIN': [
      'checkImport',
      'exportImportTemplate',
      'exportWrongRows',
      'loadImportGuide',
      'loadImportSteps',
      'prepareImportBatch',
      'rememberImportColumns',
      'saveImport',
    ],
    anybody: ['loadBackups', 'loadRestoreQuestion', 'makeBackup', 'noteBackupSent', 'restoreBackup', 'shareBackup'],
    'signed-in': ['loadOnlyHereSince'],
    OWNER: ['exportAllData', 'leaveForOtherStore', 'loadOwnContent'],
  },
  directory: {
    anybody: ['findRegions', 'listOtherCountries', 'listVillages', 'nameRegions'],
    'OWNER ADMIN SUPERVISOR MANAGER CASHIER GUDANG': [
      'listPublicCatalogItems',
      'listPublicPriceItems',
      'topSellingItemIds',
    ],
    'OWNER ADMIN': ['setPublicPriceItems'],
    'signed-in': [
      'confirmPublicConsent',
      'decidePendingPoint',
      'dismissMapReminder',
      'listMapOutlets',
      'loadListingStatus',
      'loadMapReminder',
      'loadMapStatus',
      'loadPendingPoint',
      'loadPointProposal',
      'loadProfileEditor',
      'proposePendingPoint',
      'putNewStoreOnMap',
      'saveMapProfile',
    ],
  },
  support: {
    anybody: [
      'checkSupportReplies',
      'discardQueuedReport',
      'loadReplyNotice',
      'loadReportForm',
      'loadSupportTicket',
      'loadSupportTickets',
      'markTicketSeen',
      'refreshPushedTicket',
      'refreshSupport',
      'sendReply',
      'submitReport',
      'ticketAction',
    ],
    'signed-in': ['loadDiagnostics'],
    'OWNER ADMIN': ['sendHealthReport', 'setTelemetryEnabled'],
  },
  updates: { anybody: ['backUpBeforeUpdate', 'readUpdatePrefs', 'saveUpdatePrefs'] },
};

/** Some operations are open to all who are signed in and decide by themselves. This is what they refuse a mechanic. */
const refusedInside: Record<string, unknown[]> = {
  'cash.changeCashMode': ['SHIFT'],
  'cash.closeShiftByOwner': [],
  'cash.saveCashDisplaySettings': [{}],
  'directory.decidePendingPoint': [],
  'directory.loadProfileEditor': [],
  'directory.saveMapProfile': [],
  'printing.setInviteFooterShown': [],
};

/**
 * Flattens the rooms into one list and keeps their order, which the check of closedDoors further
 * down relies on. The name joins room and operation with a dot, the same form that runOperation
 * takes and that the keys of refusedInside use, so the three must change together.
 */
const operations = Object.entries<Door>(doors).flatMap(([room, door]) =>
  Object.entries(door).map(([name, { caller }]) => ({ name: `${room}.${name}`, caller })),
);

/**
 * Turns the caller of a door into the text that serves as a key in operationsFor, so that both
 * sides can be compared as plain strings.
 */
function whoPasses(caller: Caller): string {
  // The words 'anybody' and 'signed-in' stand for themselves; only lists of rights are worked out
  // against the roles.
  if (typeof caller === 'string') return caller;
  // A caller is a list of groups of rights: a role needs at least one right from each group. With
  // [['a', 'b'], ['c']], a role holding b and c passes, while one holding a and b fails at the
  // second group. The presets are used here, not the roles table of a database, so this tells what
  // holds in a new store.
  const roles = Object.entries(rolePresets).filter(([, { permissions }]) =>
    caller.every((rights) => rights.some((key) => permissions.includes(key))),
  );
  // The roles come out in the order of rolePresets, and the keys of operationsFor must follow it:
  // 'ADMIN OWNER' would not match 'OWNER ADMIN'. Moving a preset therefore means rewriting the
  // keys. A door that no preset can pass gives an empty text.
  return roles.map(([role]) => role).join(' ');
}

test('every operation is open to the roles that it is meant for, and to no other', () => {
  // Turns the table inside out, from lists of names under each caller to one pair for each name:
  // readUpdatePrefs under anybody in the room updates becomes ['updates.readUpdatePrefs',
  // 'anybody'].
  const meant = Object.entries(operationsFor).flatMap(([room, callers]) =>
    Object.entries(callers).flatMap(([who, names]) => names.map((name) => [`${room}.${name}`, who])),
  );
  const passing = operations.map(({ name, caller }) => [name, whoPasses(caller)]);
  // Comparing objects instead of lists makes the order of names in the table irrelevant. It fails
  // in both directions: for an operation that the table does not mention, and for a name in the
  // table that no longer has a door. List each name once in its room, since of two pairs with the
  // same key the later one wins.
  expect(Object.fromEntries(passing)).toEqual(Object.fromEntries(meant));
});

test('every operation turns away who is not signed in, and who holds none of its rights', async () => {
  // Both rounds below use this one store and swap only its session and the rights of one role, so
  // their order matters.
  const store = openWorkshop();
  const { services, database } = store;
  // Calls the operations all at once and turns each rejection into a pair of name and error code.
  // An operation that wrongly goes through leaves its own result in that place, and one that fails
  // for another reason, such as a missing argument, leaves another code; either way the comparison
  // fails and shows the name. Promise.all keeps the order of the list, whichever call ends first.
  // Arguments are passed only where refusedInside lists them, as with 'SHIFT' for
  // cash.changeCashMode.
  const refusals = (called: typeof operations) =>
    Promise.all(
      called.map(({ name }) =>
        runOperation(services, name, refusedInside[name] ?? []).catch((error) => [name, error.code]),
      ),
    );
  // Builds the expected pairs from the same list in the same order, so the two arrays can be
  // compared place by place.
  const refusedWith = (code: string, called: typeof operations) => called.map(({ name }) => [name, code]);

  // First round: nobody is signed in. This must come before workAs, which puts a user back.
  services.session = null;
  // Operations for anybody are left out because they have to work without a session and would not
  // be refused.
  const forUsers = operations.filter(({ caller }) => caller !== 'anybody');
  expect(await refusals(forUsers)).toEqual(refusedWith('UNAUTHENTICATED', forUsers));

  // In the presets a PETUGAS holds rights, for instance those for service orders, so these doors
  // would let Budi in. Emptying the role leaves him signed in but without a single right. It
  // happens before he starts to work, so his session cannot begin with the former rights.
  database.execute("UPDATE roles SET permissions_json = '[]' WHERE system_role = 'PETUGAS'");
  workAs(store, addStaff(store, 'Budi', 'PETUGAS'));
  // Second round: every door that asks for rights must refuse Budi. Those that ask only for a
  // sign-in would let him through, so of these just the ones named in refusedInside take part, as
  // they refuse from within. An operation that starts to decide by itself needs an entry there to
  // be tested.
  const forSome = forUsers.filter(({ name, caller }) => caller !== 'signed-in' || name in refusedInside);
  expect(await refusals(forSome)).toEqual(refusedWith('FORBIDDEN', forSome));
  // Screens hear of it beforehand, and lead nobody there.
  const closed = forUsers.filter(({ caller }) => caller !== 'signed-in').map(({ name }) => name);
  // The list must match in order too, not only in content. It holds what the doors refuse, so
  // operations that decide by themselves, such as cash.closeShiftByOwner, are not in it although
  // Budi was just refused there.
  expect((await store.call.app.loadRootState()).session?.closedDoors).toEqual(closed);
});

test('a file with all data is not for whoever has been given the phone while it was made', async () => {
  const store = openWorkshop();
  // Keeps the owner's id before the switch, to come back to the same user at the end.
  const owner = store.context.session.userId;
  // Left without await on purpose: the export has to be still under way when the user changes. An
  // await here would let it finish for the owner, and nothing would be left to cancel.
  const exported = store.call.dataIo.exportAllData();
  workAs(store, addStaff(store, 'Budi', 'CASHIER'));
  // The code is CANCELLED and not FORBIDDEN: the owner was entitled to start the export, and it is
  // the change of user during the work that ends it. So the right to call is not enough; the
  // session must also still be the same before the file is handed over.
  await expect(exported).rejects.toMatchObject({ code: 'CANCELLED' });
  // The counterpart: with the owner back and no change in between, the same call yields a file.
  // This shows that the refusal came from the switch and that a cancelled export does not block
  // the next one.
  workAs(store, owner);
  expect(await store.call.dataIo.exportAllData()).toMatchObject({ name: expect.stringContaining('.zip') });
});
