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
import { loadVoidDialog } from './void-dialog.ts';
import { requestSaleVoid } from './void-request.ts';
import { voidSale } from './void-sale.ts';

export const operations = {
  deletePaymentProof,
  fetchPaymentProofPhoto,
  loadRefundForm,
  loadRefundNote,
  loadSaleDetail,
  loadSalePaymentProofs,
  loadSaleReceipt,
  loadTransactions,
  loadVoidDialog,
  refundSale,
  requestSaleVoid,
  savePaymentProof,
  voidSale,
};
