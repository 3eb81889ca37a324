import * as v from 'valibot';
import { orNull, orUndefined, readJson, readJsonObject, wholeNumber } from '../core/json.ts';
import type { Row } from '../core/schema/contract.ts';

const text = orNull(v.string());
const required = v.fallback(v.string(), '');
const marked = v.fallback(v.boolean(), false);

/** When the vehicle should come again. */
const nextServiceShape = v.object({
  /** A day such as "2026-07-01". */
  date: text,
  km: orNull(wholeNumber),
  /** What the mechanic says about it. */
  advice: text,
  /** Somebody was shown all of it: what is empty is meant so, and earlier advice is answered. */
  asked: orUndefined(v.literal(true)),
  /** It was there before, and this visit was no service: with one it would no longer hold. */
  kept: orUndefined(v.literal(true)),
});

/** What a vehicle knew of its next service before an order told it something new. */
const knownBeforeShape = v.object({
  date: text,
  km: orNull(wholeNumber),
  advice: text,
  adviceAt: text,
  adviceOrderId: text,
});

/** What a workshop notes about the vehicle and the work. */
const workshopDetailsShape = v.object({
  vehicleId: text,
  plate: required,
  vehicleType: text,
  brand: text,
  model: text,
  year: orNull(wholeNumber),
  color: text,
  vin: text,
  engineNo: text,
  odometer: orNull(wholeNumber),
  /** Why the odometer shows less than last time. */
  odometerReset: text,
  complaint: required,
  diagnosis: text,
  queueNo: text,
  /** The lift. */
  bay: text,
  fuel: text,
  belongings: text,
  /** Counts the changes of what the customer is asked to agree to. */
  estimateRev: v.fallback(wholeNumber, 0),
  estimateSentAt: text,
  approvedVia: text,
  nextService: orNull(nextServiceShape),
  /** Comes back when the order is cancelled; null until it has told the vehicle. */
  nextServiceBefore: orNull(knownBeforeShape),
  /** A full stamp card pays one service. */
  freeService: marked,
  /** The counter still has to tell the customer: that it stands ready, or that a part came after it was fetched. */
  untold: marked,
  /** The photos stay when those of other orders go. */
  keepPhotos: marked,
});

export type NextService = v.InferOutput<typeof nextServiceShape>;
export type WorkshopOrderDetails = v.InferOutput<typeof workshopDetailsShape>;

type WithDetails = Pick<Row<'service_orders'>, 'details_json'>;

export const workshopDetails = ({ details_json }: WithDetails): WorkshopOrderDetails =>
  readJsonObject(details_json, workshopDetailsShape) as WorkshopOrderDetails;

/** Puts changes into the stored details, beside what other kinds of order and other versions keep there. */
export const changedDetails = (
  { details_json }: WithDetails,
  change: Partial<WorkshopOrderDetails> & Record<string, unknown>,
): string => JSON.stringify({ ...readJson(details_json, v.looseObject({})), ...change });
