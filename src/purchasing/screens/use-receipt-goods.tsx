import { useNavigator } from 'kovani_mobile_ui';
import type { FoundCode } from '../../catalog/catalog-search.ts';
import { askOwnerForGoods, GoodsPicker } from '../../catalog/screens/goods-picker.tsx';
import { AppError } from '../../core/errors.ts';
import { formatQtyMilli } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { CodeScanScreen } from '../../screen_pieces/code-scan-screen.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useAction } from '../../screen_pieces/use-action.ts';
import type { Form } from '../../screen_pieces/use-form.ts';
import type { GoodsReceiptForm } from '../goods-receipt-form.ts';
import { addGoodsLine, type GoodsReceiptFormLine, lineUnitCode, withUsualCosts } from '../goods-receipt-line.ts';
import { ReceiptLineDialog } from './receipt-line-dialog.tsx';
import { SupplierPicker } from './supplier-picker.tsx';

/** The ways by which a delivery's goods come onto its form, and who brought them. */
export function useReceiptGoods(form: Form<GoodsReceiptForm>) {
  const { push, showDialog } = useNavigator();
  const mayAddGoods = useMay('catalog.manage');
  const supplierId = () => form.current().supplier?.id ?? null;
  const lineAt = (index: number) => form.current().lines[index] as GoodsReceiptFormLine;

  /** Gives its place in the list. */
  const add = (line: GoodsReceiptFormLine): number => {
    const { lines, index } = addGoodsLine(form.current().lines, line);
    form.change({ lines });
    return index;
  };

  const changeLine = (index: number, part: Partial<GoodsReceiptFormLine>) =>
    form.change({ lines: form.current().lines.with(index, { ...lineAt(index), ...part }) });

  const editLine = async (index: number) => {
    const edited = await showDialog<Partial<GoodsReceiptFormLine> | null>(<ReceiptLineDialog line={lineAt(index)} />);
    if (edited) changeLine(index, edited);
    else if (edited === null) form.change({ lines: form.current().lines.toSpliced(index, 1) });
  };

  const pick = useAction(async () => {
    const found = await push<FoundCode>(<GoodsPicker />);
    if (!found) return;
    const { row, unit } = found;
    const line = await call.purchasing.pickReceiptGoods(supplierId(), row.variantId, unit?.id ?? null);
    if (line) await editLine(add(line));
  });

  /** Gives what the scanner says about the code. */
  const takeCode = async (code: string): Promise<string> => {
    const scanned = await call.purchasing.scanReceiptGoods(supplierId(), code);
    if (!scanned) {
      throw new AppError('NOT_FOUND', `Barcode ${code} belum terdaftar${mayAddGoods ? '' : `. ${askOwnerForGoods}`}`);
    }
    const line = lineAt(add(scanned));
    return `${line.label} +1 ${lineUnitCode(line) ?? ''} (${formatQtyMilli(line.qtyMilli)})`;
  };

  const chooseSupplier = useAction(async () => {
    const chosenId = await push<string>(<SupplierPicker />);
    if (chosenId === undefined) return;
    const variantIds = form.current().lines.map(({ variantId }) => variantId);
    const chosen = await call.purchasing.chooseReceiptSupplier(chosenId, variantIds);
    const { lines, paymentType, paymentSetByHand } = form.current();
    form.change({
      supplier: chosen.supplier,
      dueDate: null,
      lines: withUsualCosts(lines, chosen.usualCosts),
      paymentType: paymentSetByHand ? paymentType : chosen.usualPayment,
    });
  });

  return {
    chooseSupplier: () => chooseSupplier.run(),
    pick: () => pick.run(),
    scan: () => push(<CodeScanScreen title="Scan barang masuk" onCode={takeCode} />),
    takeCode,
    editLine,
    changeLine,
  };
}

export type ReceiptGoods = ReturnType<typeof useReceiptGoods>;
