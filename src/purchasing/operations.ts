import { afterHearingShifts } from '../cash/hear-shifts.ts';
import { forAllRights, forRight } from '../core/door.ts';
import { loadGoodsReceiptDetail } from './goods-receipt-detail.ts';
import { listGoodsReceipts } from './goods-receipt-list.ts';
import {
  chooseReceiptSupplier,
  pickReceiptGoods,
  scanReceiptGoods,
  startGoodsReceiptForm,
} from './goods-receipt-start.ts';
import { getPayableDetail } from './payable-detail.ts';
import { listPayables } from './payable-list.ts';
import { recordPayablePayment } from './payable-payments.ts';
import { loadPaymentAccounts } from './payment-accounts.ts';
import { findReceiptOfBill, isReceiptPosted, postGoodsReceipt } from './post-goods-receipt.ts';
import { findPaidBefore } from './receipt-money.ts';
import { listReorderSuggestions } from './reorder-suggestions.ts';
import { deleteSupplier, saveSupplier, setSupplierActive } from './save-supplier.ts';
import { loadSupplierDetail } from './supplier-detail.ts';
import { loadSupplierList, searchSuppliers } from './supplier-search.ts';

export const operations = {
  ...forRight('purchasing.view', {
    chooseReceiptSupplier,
    listGoodsReceipts,
    loadGoodsReceiptDetail,
    loadSupplierDetail,
    loadSupplierList,
    pickReceiptGoods,
    scanReceiptGoods,
    searchSuppliers,
    startGoodsReceiptForm,
  }),
  ...forAllRights(['purchasing.view', 'inventory.view'], { listReorderSuggestions }),
  ...forRight('purchasing.manage', {
    deleteSupplier,
    findReceiptOfBill,
    isReceiptPosted,
    postGoodsReceipt: afterHearingShifts(postGoodsReceipt),
    saveSupplier,
    setSupplierActive,
  }),
  ...forRight(['purchasing.manage', 'finance.manage'], { findPaidBefore }),
  ...forRight('finance.view', { getPayableDetail, listPayables }),
  ...forRight('finance.manage', {
    loadPaymentAccounts,
    recordPayablePayment: afterHearingShifts(recordPayablePayment),
  }),
};
