import {
  deletePaymentProof,
  fetchPaymentProofPhoto,
  loadSalePaymentProofs,
  savePaymentProof,
} from './payment-proofs/sale-proofs.ts';
import { loadSaleReceipt } from './receipt-print.ts';
import { loadRefundForm } from './refund-form.ts';
import { loadRefundNote } from './refund-note.ts';
import { refundSale } from './refund-sale.ts';
import { loadSaleDetail } from './sale-detail.ts';
import { loadTransactions } from './transaction-list.ts';
import { loadVoidDialog, requestSaleVoid } from './void-request.ts';
import { voidSale } from './void-sale.ts';

export const operations = {
  loadRefundForm,
  loadRefundNote,
  loadSaleDetail,
  loadSaleReceipt,
  loadTransactions,
  loadVoidDialog,
  refundSale,
  requestSaleVoid,
  voidSale,
};
/** Photos are files, which the services have. Each of these first asks for the signed-in user. */
export const openOperations = {
  deletePaymentProof,
  fetchPaymentProofPhoto,
  loadSalePaymentProofs,
  savePaymentProof,
};
