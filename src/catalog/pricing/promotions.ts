import * as v from 'valibot';
import { readList, readTexts } from '../../core/json.ts';
import type { Row } from '../../core/schema/contract.ts';
import { scaleMilli } from '../quantities.ts';
import { bpsOf } from './cart-totals.ts';

/** An automatic discount, from the promotions of the store or from a sale hook. What is left out sets no limit. */
export interface PromotionRule {
  id: string;
  name: string;
  type: string;
  /** ALL, CATEGORY, or anything else for single variants. */
  scope: string;
  targetIds: ReadonlySet<string>;
  /** Basis points, or rupiah for each base unit. */
  value: number;
  buyQty?: number | null;
  getQty?: number | null;
  minQtyMilli?: number | null;
  code?: string | null;
  startsAt?: string | null;
  endsAt?: string | null;
  usageLimit?: number | null;
  usageCount?: number;
  /** 0 is Sunday; an empty list means every day. */
  weekdays?: readonly number[];
  timeFrom?: string | null;
  timeTo?: string | null;
}

/** A cart line as promotions see it: counted and priced in its base unit. */
export interface PromotionLine {
  variantId: string;
  categoryId: string | null;
  price: number;
  qtyMilli: number;
}

/** Promotions come from other apps too: a damaged list must never keep a shop from selling. */
export const promotionFromRow = (row: Row<'promotions'>): PromotionRule => ({
  id: row.id,
  name: row.name,
  type: row.type,
  scope: row.scope,
  targetIds: new Set(readTexts(row.target_ids_json)),
  value: row.value,
  buyQty: row.buy_qty,
  getQty: row.get_qty,
  minQtyMilli: row.min_qty_milli,
  code: row.code,
  startsAt: row.starts_at,
  endsAt: row.ends_at,
  usageLimit: row.usage_limit,
  usageCount: row.usage_count,
  weekdays: readList(row.days_of_week_json, weekday),
  timeFrom: row.time_from,
  timeTo: row.time_to,
});

const weekday = v.picklist([0, 1, 2, 3, 4, 5, 6]);

/** No list, or an empty one, means every outlet; one that names none of them means nowhere. */
export function runsAtOutlet(locationIdsJson: string | null, locationId: string): boolean {
  const outlets = readTexts(locationIdsJson);
  return outlets.length === 0 || outlets.includes(locationId);
}

/** Whether a promotion may be used now, before anybody looks at the goods. */
export function promotionEligible(promotion: PromotionRule, at: Date, couponCodes: readonly string[]): boolean {
  const { code, startsAt, endsAt, usageLimit, usageCount = 0 } = promotion;
  // A bare date is midnight in UTC, for the end as well as for the start.
  if (startsAt && at.getTime() < Date.parse(startsAt)) return false;
  if (endsAt && at.getTime() > Date.parse(endsAt)) return false;
  if (!runsAtHour(promotion, at)) return false;
  if (usageLimit != null && usageCount >= usageLimit) return false;
  return !code || couponCodes.includes(code.toUpperCase());
}

/** No day, hour or number of customers ends it. */
export const runsAlways = ({ endsAt, usageLimit, timeFrom, timeTo, weekdays = [] }: PromotionRule): boolean =>
  !endsAt && usageLimit == null && !timeFrom && !timeTo && weekdays.length === 0;

/** A window past midnight belongs to the day on which it began. */
function runsAtHour({ timeFrom, timeTo, weekdays = [] }: PromotionRule, at: Date): boolean {
  const from = clockMinutes(timeFrom) ?? 0;
  const to = clockMinutes(timeTo) ?? 1440;
  const minute = at.getHours() * 60 + at.getMinutes();
  const beganYesterday = from > to && minute < to;
  const isOpen = from === to || beganYesterday || (minute >= from && (minute < to || from > to));
  const weekday = (at.getDay() + (beganYesterday ? 6 : 0)) % 7;
  return isOpen && (weekdays.length === 0 || weekdays.includes(weekday));
}

/** "22:30" as minutes since midnight, up to "24:00"; null for anything else. */
function clockMinutes(text: string | null | undefined): number | null {
  const parts = /^(\d{1,2}):(\d{2})$/.exec(text ?? '');
  if (!parts) return null;
  const [hours, minutes] = [Number(parts[1]), Number(parts[2])];
  const total = hours * 60 + minutes;
  return minutes <= 59 && total <= 1440 ? total : null;
}

/** The promotion that takes most off the line, the earlier one when two are equal. */
export function bestPromotion(
  promotions: readonly PromotionRule[],
  line: PromotionLine,
): { promotion: PromotionRule; discount: number } | null {
  let best: { promotion: PromotionRule; discount: number } | null = null;
  for (const promotion of promotions) {
    const discount = promotionDiscount(promotion, line);
    if (discount > (best?.discount ?? 0)) best = { promotion, discount };
  }
  return best;
}

function promotionDiscount(promotion: PromotionRule, line: PromotionLine): number {
  const { type, value, buyQty, getQty, minQtyMilli } = promotion;
  if (!isTarget(promotion, line) || line.qtyMilli < (minQtyMilli ?? 0)) return 0;
  const gross = scaleMilli(line.price, line.qtyMilli);
  switch (type) {
    case 'PERCENT_OFF':
      return Math.min(bpsOf(gross, value), gross);
    case 'AMOUNT_OFF':
      return Math.min(scaleMilli(value, line.qtyMilli), gross);
    case 'BUY_X_GET_Y': {
      if (!buyQty || !getQty || buyQty < 0 || getQty < 0) return 0;
      const wholeUnits = Math.trunc(line.qtyMilli / 1000);
      return Math.min(line.price * Math.trunc(wholeUnits / (buyQty + getQty)) * getQty, gross);
    }
    default:
      return 0;
  }
}

function isTarget({ scope, targetIds }: PromotionRule, { variantId, categoryId }: PromotionLine): boolean {
  if (scope === 'ALL') return true;
  return targetIds.has(scope === 'CATEGORY' ? (categoryId ?? '') : variantId);
}
