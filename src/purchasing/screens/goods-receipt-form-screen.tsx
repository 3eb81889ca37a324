import Check from '@mui/icons-material/Check';
import Box from '@mui/material/Box';
import Divider from '@mui/material/Divider';
import Stack from '@mui/material/Stack';
import { MaxWidthContainer, Screen, useClose, useNavigator, useWideLayout } from 'kovani_mobile_ui';
import { useState } from 'react';
import { formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { FormFooter } from '../../screen_pieces/form-screen.tsx';
import { useForm } from '../../screen_pieces/use-form.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { useUnsavedCheck } from '../../screen_pieces/use-unsaved-check.tsx';
import { type GoodsReceiptForm, goodsReceiptInputFromForm, previewGoodsReceipt } from '../goods-receipt-form.ts';
import type { GoodsReceiptStart, WantedGoods } from '../goods-receipt-start.ts';
import { GoodsReceiptSavedDialog } from './goods-receipt-saved-dialog.tsx';
import { PartsArrivedDialog } from './parts-arrived-dialog.tsx';
import { GoodsReceiptPanel } from './purchase-documents.tsx';
import { ReceiptGoods } from './receipt-goods.tsx';
import { receiptQuestion } from './receipt-question.tsx';
import { ReceiptInvoice, ReceiptPayment } from './receipt-terms.tsx';
import { ReceiptTotals } from './receipt-totals.tsx';
import { usePaidBefore } from './use-paid-before.tsx';
import { useReceiptGoods } from './use-receipt-goods.tsx';

const title = 'Terima barang';
const nothingWanted: readonly WantedGoods[] = [];

interface GoodsReceiptFormScreenProps {
  supplierId?: string | null;
  /** Goods that are known to come. */
  wanted?: readonly WantedGoods[];
}

/** Takes in what a supplier has brought, and closes with the receipt's id once it is posted. */
export function GoodsReceiptFormScreen({ supplierId = null, wanted = nothingWanted }: GoodsReceiptFormScreenProps) {
  const start = useRead(call.purchasing.startGoodsReceiptForm, supplierId, wanted);
  return start ? <GoodsReceiptFields start={start} /> : <Screen title={title} />;
}

function GoodsReceiptFields({ start }: { start: GoodsReceiptStart }) {
  const close = useClose<string>();
  const { push, showDialog } = useNavigator();
  const askPaidBefore = usePaidBefore();
  const isWide = useWideLayout();
  // The draft keeps it, and brings in nothing that was posted.
  const [id] = useState(() => crypto.randomUUID());
  const post = async (values: GoodsReceiptForm) => {
    const input = goodsReceiptInputFromForm(values);
    const question = receiptQuestion(values, await call.purchasing.findReceiptOfBill(input));
    if (question && (await showDialog<boolean>(question)) !== false) return;
    const paid = input.paymentType === 'CASH' ? previewGoodsReceipt(values).total : input.paidNow;
    const paidBeforeId = await askPaidBefore(input.accountId, paid);
    const receipt = await call.purchasing.postGoodsReceipt({ ...input, paidBeforeId });
    if (receipt.partsArrived.length > 0) await showDialog(<PartsArrivedDialog notices={receipt.partsArrived} />);
    const wantsDetail = await showDialog<boolean>(
      <GoodsReceiptSavedDialog receipt={receipt} isOnCredit={values.paymentType === 'CREDIT'} />,
    );
    close(receipt.receiptId);
    if (wantsDetail) void push(<GoodsReceiptPanel id={receipt.receiptId} />);
  };
  const form = useForm<GoodsReceiptForm>({ ...start.form, id }, post, {
    draft: 'goods-receipt',
    about: ({ supplier, lines }) => supplier?.name ?? lines.map(({ label }) => label).join(', '),
  });
  const { busy, values } = form;
  const isPosted = useRead(call.purchasing.isReceiptPosted, values.id) === true && !busy;
  useUnsavedCheck({ busy, isChanged: form.isChanged && !isPosted });

  const goods = useReceiptGoods(form);
  const preview = previewGoodsReceipt(values);
  const isPayable = values.paymentType === 'CREDIT' || values.accountId !== null;
  const isReady = preview.costing !== null && isPayable;
  const paidFrom = start.accounts.find(({ id: accountId }) => accountId === values.accountId);
  const payment = values.paymentType === 'CREDIT' ? 'utang' : `lunas${paidFrom ? ` dari ${paidFrom.name}` : ''}`;

  if (isPosted) return <GoodsReceiptPanel id={values.id} />;
  const goodsPart = <ReceiptGoods form={values} costing={preview.costing} goods={goods} />;
  const moneyPart = (
    <>
      <ReceiptInvoice form={form} />
      <ReceiptPayment form={form} start={start} total={preview.total} />
      <ReceiptTotals form={values} preview={preview} />
    </>
  );
  const footer = (
    <FormFooter
      form={form}
      // Who never scrolls to the payment reads here what was chosen for it.
      submitLabel={`Simpan · ${formatRupiah(preview.total)} · ${payment}`}
      submitIcon={<Check />}
      submitId="gr-save"
      isReady={isReady}
    />
  );
  return (
    <Screen title={title} fixed={isWide} footer={!isWide && footer}>
      {isWide ? (
        <Stack ref={form.ref} direction="row" sx={{ height: '100%' }}>
          <Box sx={{ flexGrow: 1, minWidth: 0, overflowY: 'auto' }}>
            <MaxWidthContainer>{goodsPart}</MaxWidthContainer>
          </Box>
          <Divider orientation="vertical" flexItem />
          <Stack sx={{ width: 440, flexShrink: 0 }}>
            <Box sx={{ flexGrow: 1, minHeight: 0, px: 2, pb: 2, overflowY: 'auto' }}>{moneyPart}</Box>
            <Box sx={{ borderTop: 1, borderColor: 'divider', bgcolor: 'background.paper' }}>{footer}</Box>
          </Stack>
        </Stack>
      ) : (
        <MaxWidthContainer>
          <div ref={form.ref}>
            {goodsPart}
            {moneyPart}
          </div>
        </MaxWidthContainer>
      )}
    </Screen>
  );
}
