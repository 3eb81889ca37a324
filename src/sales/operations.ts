import { forRight, forSignedIn } from '../core/door.ts';
import { refundClaimedSale, voidClaimedSale } from './claimed-sale.ts';
import {
  deletePaymentProof,
  fetchPaymentProofPhoto,
  loadSalePaymentProofs,
  savePaymentProof,
} from './payment-proofs/sale-proofs.ts';
import { markPaymentReceived } from './payments-to-check.ts';
import { loadReceiptPreview } from './receipt-preview.ts';
import { loadSaleReceipt } from './receipt-print.ts';
import { loadRefundForm } from './refund-form.ts';
import { loadRefundNote } from './refund-note.ts';
import { loadSaleDetail } from './sale-detail.ts';
import { loadTransactions } from './transaction-list.ts';
import { loadVoidDialog } from './void-dialog.ts';
import { declineSaleVoid, requestSaleVoid } from './void-request.ts';

export const operations = {
  ...forRight('sales.view', { loadSaleDetail, loadTransactions }),
  ...forRight(['sales.view', 'sales.checkout'], { loadRefundNote, loadSaleReceipt }),
  ...forRight('sales.checkout', {
    loadRefundForm,
    loadVoidDialog,
    refundSale: refundClaimedSale,
    requestSaleVoid,
    voidSale: voidClaimedSale,
  }),
  ...forRight('sales.void', { declineSaleVoid }),
  ...forRight(['sales.view', 'sales.checkout', 'payments.verify'], { fetchPaymentProofPhoto, loadSalePaymentProofs }),
  ...forRight('payments.verify', { markPaymentReceived }),
  ...forSignedIn({ deletePaymentProof, loadReceiptPreview, savePaymentProof }),
};
