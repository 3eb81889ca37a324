/*
 * Puts goods or a member into the cart, from a tap or from a code, and gives back the text to say
 * about it. Unit and quantity are settled first and the cart changes last, so a cashier who breaks
 * off leaves it untouched. Both ways meet in `add`, which makes the change and the message.
 */
import Goods from '@mui/icons-material/Inventory2Outlined';
import { useNavigator } from 'kovani_mobile_ui';
import { quantityOfOneTap, type SellingUnitChoice, sellingUnitChoices } from '../../catalog/pricing/selling-units.ts';
import { type CatalogVariantRow, variantLabelOfRow } from '../../catalog/variant-rows.ts';
import type { VariantUnitEntry } from '../../catalog/variant-units.ts';
import { AppError } from '../../core/errors.ts';
import { formatQtyMilli, formatRupiah } from '../../core/formats.ts';
import { call } from '../../screen_pieces/call.ts';
import { ChoiceSheet } from '../../screen_pieces/choice-sheet.tsx';
import { addCartLine } from '../cart.ts';
import { changeCart } from './open-cart.ts';
import { ItemQuantityDialog } from './quantity-dialog.tsx';

/** Gives what to say about it; null when the cashier changed their mind. */
export type AddGoods = (row: CatalogVariantRow, unit?: VariantUnitEntry | null) => Promise<string | null>;

/** The ways by which goods come into the cart. Each asks for what a tap or a scan doesn't tell. */
export function useAddGoods() {
  const { showSheet, showDialog } = useNavigator();

  const add = (row: CatalogVariantRow, unit: VariantUnitEntry | null, qtyMilli: number): string => {
    // Given as a function of the cart at that moment, since a sheet or dialog may have been open
    // in between. No unit is stored as a null `uomId`.
    changeCart((cart) => addCartLine(cart, { variantId: row.variantId, uomId: unit?.id ?? null }, qtyMilli));
    const name = variantLabelOfRow(row);
    return `${unit ? `${name} (${unit.code})` : name} +${formatQtyMilli(qtyMilli)}`;
  };

  const addGoods: AddGoods = async (row, knownUnit = null) => {
    // Three answers are told apart: an entry is that unit, null is the goods' own unit, and
    // undefined means that the sheet was closed without a choice.
    let unit: VariantUnitEntry | null | undefined = knownUnit;
    const name = variantLabelOfRow(row);
    if (unit === null) {
      const choices = sellingUnitChoices(row.units, row.sellPrice, row.unitCode);
      // With a single choice there is nothing to ask, and the unit stays null.
      if (choices.length > 1) unit = await showSheet<VariantUnitEntry | null>(sellingUnitQuestion(name, choices));
      if (unit === undefined) return null;
    }
    // The dialog opens only where one tap doesn't settle the quantity, which `quantityOfOneTap`
    // tells by null.
    const qtyMilli =
      quantityOfOneTap(row.isFractional, unit) ??
      (await showDialog<number>(<ItemQuantityDialog name={name} unitCode={row.unitCode} />));
    // Zero from the dialog and a dialog closed without an answer both add nothing.
    return qtyMilli ? add(row, unit, qtyMilli) : null;
  };

  /** Gives what to say about the code. One that nobody knows is an error, so that its goods aren't given away. */
  const takeCode = async (code: string): Promise<string> => {
    const found = await call.pos.findScannedCode(code);
    if (!found) throw new AppError('NOT_FOUND', `Kode "${code}" tidak dikenal`);
    if ('member' in found) {
      // Only the customer changes; the lines of the cart stay.
      changeCart((cart) => ({ ...cart, customerId: found.member.id }));
      return `Member: ${found.member.name}`;
    }
    const { row, unit } = found.goods;
    // Unlike a tap, a code doesn't lead to the question about units here: a null unit is taken as
    // it is.
    const qtyMilli = quantityOfOneTap(row.isFractional, unit);
    if (qtyMilli !== null) return add(row, unit, qtyMilli);
    // Not awaited: the message returns at once and tells the cashier to fill in the quantity while
    // the questions are open. Goods are added only after they are answered.
    void addGoods(row);
    return `${variantLabelOfRow(row)}: isi jumlahnya`;
  };

  return { addGoods, takeCode };
}

/**
 * The answer is the bare unit, so null is a real choice here and mustn't be read as "closed".
 */
const sellingUnitQuestion = (name: string, choices: readonly SellingUnitChoice[]) => (
  <ChoiceSheet<VariantUnitEntry | null>
    title={`Jual ${name} per`}
    choices={choices.map(({ unit, title, subtitle, price }) => ({
      answer: unit,
      icon: Goods,
      label: title,
      hint: subtitle,
      value: formatRupiah(price),
    }))}
  />
);
