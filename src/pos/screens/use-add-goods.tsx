import { useNavigator } from 'kovani_mobile_ui';
import { quantityOfOneTap, sellingUnitChoices } from '../../catalog/pricing/selling-units.ts';
import { type CatalogVariantRow, variantLabelOfRow } from '../../catalog/variant-rows.ts';
import type { VariantUnitEntry } from '../../catalog/variant-units.ts';
import { call } from '../../core/screens/call.ts';
import { useFeedback } from '../../core/screens/feedback.tsx';
import { addCartLine } from '../cart.ts';
import { changeCart } from './open-cart.ts';
import { QuantityDialog } from './quantity-dialog.tsx';
import { type ChosenUnit, SellingUnitSheet } from './selling-unit-sheet.tsx';

/** The ways by which goods come into the cart. Each asks for what a tap or a scan doesn't tell. */
export function useAddGoods() {
  const { showSheet, showDialog } = useNavigator();
  const { showError } = useFeedback();

  const add = (row: CatalogVariantRow, unit: VariantUnitEntry | null, qtyMilli: number) =>
    changeCart((cart) => addCartLine(cart, { variantId: row.variant_id, uomId: unit?.id ?? null }, qtyMilli));

  const addGoods = async (row: CatalogVariantRow, knownUnit: VariantUnitEntry | null = null) => {
    let unit = knownUnit;
    if (unit === null) {
      const choices = sellingUnitChoices(row.units, row.sell_price, row.unit_code);
      if (choices.length > 1) {
        const chosen = await showSheet<ChosenUnit>(
          <SellingUnitSheet name={variantLabelOfRow(row)} choices={choices} />,
        );
        if (!chosen) return;
        unit = chosen.unit;
      }
    }
    const qtyMilli =
      quantityOfOneTap(row.fractional === 1, unit) ??
      (await showDialog<number>(<QuantityDialog title={variantLabelOfRow(row)} unitCode={row.unit_code} />));
    if (qtyMilli) add(row, unit, qtyMilli);
  };

  /** Gives what to say about the code; null when the user has been told already. */
  const takeCode = async (code: string): Promise<string | null> => {
    try {
      const found = await call.findScannedCode(code);
      if (!found) return `Kode "${code}" tidak dikenal`;
      if ('member' in found) {
        changeCart((cart) => ({ ...cart, customerId: found.member.id }));
        return `Member: ${found.member.name}`;
      }
      const { row, unit } = found.goods;
      const name = variantLabelOfRow(row);
      const qtyMilli = quantityOfOneTap(row.fractional === 1, unit);
      if (qtyMilli === null) {
        void addGoods(row);
        return `${name}: isi jumlahnya`;
      }
      add(row, unit, qtyMilli);
      return unit ? `${name} (${unit.code}) +1` : `${name} +1`;
    } catch (error) {
      showError(error);
      return null;
    }
  };

  return { addGoods, takeCode };
}
