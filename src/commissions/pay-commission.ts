import { requirePayingAccount } from '../cash/cash-accounts.ts';
import { outletOfDrawer } from '../cash/drawer-expenses.ts';
import { writeAuditLog } from '../core/audit.ts';
import { insertRow } from '../core/database/rows.ts';
import { runInTransaction } from '../core/database/transaction.ts';
import { localDateOf } from '../core/dates.ts';
import { AppError, fail, invalidError, notFoundError } from '../core/errors.ts';
import { formatRupiah } from '../core/formats.ts';
import { followingEntryId, stableTextId } from '../core/ids.ts';
import { currentLocationId } from '../core/location.ts';
import { nextDocumentNumber } from '../core/numbers.ts';
import type { RequestContext } from '../core/request-context.ts';
import { sumOf } from '../core/sum-of.ts';
import { nowIso } from '../core/time.ts';
import { bookExpense } from '../finance/book-expense.ts';
import { recordTipPayoutTransaction } from '../finance/tip-payouts.ts';
import { staffName } from '../staff/staff-names.ts';
import { underClaims } from '../sync/claims.ts';
import { type CommissionLine, commissionSaleItems, earnedWith, isUnpaid } from './commission-lines.ts';
import { linkTipsToPayout, type TipLine, tipsToHandOver } from './other-trades/tips.ts';
import { overlappingPayouts } from './payout-records.ts';

export interface CommissionPayment {
  staffUserId: string;
  /** All work between the two, both included, that wasn't paid for yet. */
  periodFrom: string;
  periodTo: string;
  /** The sum that the payer was shown: whoever sees another one decides anew. */
  due?: number;
  accountId: string;
  /** Whose drawer it is, where several cashiers are on duty. */
  drawerId?: string | null;
  /** What is handed over; it may differ from what was earned. */
  amount: number;
  note: string;
}

export interface CommissionPayoutResult {
  payoutId: string;
  payoutNumber: string;
  /** Null when only tips were handed over. */
  expenseId: string | null;
  expenseNumber: string | null;
  amount: number;
  tipTotal: number;
  /** Commission and tips. */
  total: number;
}

/**
 * Pays somebody for their work of a period, once, after hearing what other phones have sold and paid. The money is an
 * expense, and leaves its account and the drawer behind that.
 */
export function payCommission(context: RequestContext, payment: CommissionPayment): Promise<CommissionPayoutResult> {
  const claim = {
    key: `commission:${payment.staffUserId}`,
    refusal: (device: string) => `Komisi ini sedang dibayar di perangkat ${device}. Coba lagi beberapa detik lagi.`,
  };
  return underClaims(context.services, [claim], () => bookPayout(context, payment));
}

function bookPayout(context: RequestContext, payment: CommissionPayment): CommissionPayoutResult {
  const { staffUserId, periodFrom, periodTo, accountId, drawerId, amount } = payment;
  if (!(Date.parse(periodFrom) <= Date.parse(periodTo))) throw invalidError('Periode tidak valid');
  const { database, session } = context;
  return runInTransaction(database, () => {
    const { staffName, lines, due, tips, tipTotal } = checkPayout(context, payment);
    const work_json = JSON.stringify(settledWith(amount, lines).map(({ id }) => id));
    // Two phones may note the same payment for the same work: it was made once.
    const before = database.selectAll<{ id: string }>('SELECT id FROM commission_payouts WHERE staff_user_id = ?', [
      staffUserId,
    ]);
    const what = ['commission', staffUserId, periodFrom, periodTo, accountId, amount, work_json].join('|');
    const payoutId = followingEntryId(what, before);
    const [now, payoutNumber] = [nowIso(), nextDocumentNumber(database, 'KMS')];
    const note = payment.note.trim();
    const withNote = (text: string) => [text, note].filter(Boolean).join(' — ');
    const period = `${localDateOf(periodFrom)} s/d ${localDateOf(periodTo)}`;
    // Whoever pays from the drawer of another outlet pays for that one.
    const locationId = outletOfDrawer(database, accountId) ?? currentLocationId(database);
    const expenseId = amount > 0 ? stableTextId(`commission-expense|${payoutId}`) : null;
    const expenseNumber =
      expenseId &&
      bookExpense(context, {
        id: expenseId,
        category: 'Komisi',
        amount,
        at: now,
        accountId,
        drawerId,
        payee: staffName,
        note: withNote(`Komisi ${staffName} ${period} (${payoutNumber})`),
        locationId,
        isPrive: false,
      });
    insertRow(database, 'commission_payouts', {
      id: payoutId,
      number: payoutNumber,
      staff_user_id: staffUserId,
      period_from: periodFrom,
      period_to: periodTo,
      amount,
      account_id: accountId,
      paid_at: now,
      expense_id: expenseId,
      note: withNote(expenseNumber ?? 'Serah tip'),
      user_id: session.userId,
      created_at: now,
      updated_at: now,
      work_json,
    });
    const handover = { payoutId, payoutNumber, accountId, drawerId, locationId, at: now, staffUserId, staffName };
    handOverTips(context, tips, handover);
    writeAuditLog(database, session.userId, 'CREATE', 'commission_payouts', {
      entityId: payoutId,
      after: {
        ...{ number: payoutNumber, staffUserId, periodFrom, periodTo, amount, computed: due, expenseNumber },
        ...(tips.length > 0 && { tipAmount: tipTotal }),
      },
    });
    return { payoutId, payoutNumber, expenseId, expenseNumber, amount, tipTotal, total: amount + tipTotal };
  });
}

interface DuePayout {
  staffName: string;
  /** The work of the period, paid or not. */
  lines: CommissionLine[];
  due: number;
  tips: TipLine[];
  tipTotal: number;
}

/** What can be paid, when nothing speaks against the payment. */
function checkPayout(context: RequestContext, payment: CommissionPayment): DuePayout {
  const { staffUserId, periodFrom, periodTo, accountId, amount } = payment;
  const { database } = context;
  const name = staffName(database, staffUserId) ?? fail(notFoundError('Staf'));
  requirePayingAccount(database, accountId);
  const lines = commissionSaleItems(context, periodFrom, periodTo, staffUserId);
  const due = earnedWith(lines.filter(isUnpaid));
  const tips = tipsToHandOver(context, staffUserId, periodFrom, periodTo);
  const paid = overlappingPayouts(database, staffUserId, periodFrom, periodTo).map(({ number }) => number);
  if (due === 0 && tips.length === 0 && paid.length > 0) {
    const text = `Komisi ${name} untuk periode ini sudah dibayar (${paid.join(', ')})`;
    throw new AppError('PAYOUT_OVERLAP', text);
  }
  if (payment.due !== undefined && payment.due !== due) {
    const text = `Komisi ${name} sekarang ${formatRupiah(due)}. Periksa nominalnya, lalu bayar lagi.`;
    throw new AppError('COMMISSION_CHANGED', text);
  }
  const tipTotal = sumOf(tips.map((tip) => tip.amount));
  if (amount < 0 || (amount === 0 && tips.length === 0)) {
    throw invalidError('Nominal komisi harus lebih dari 0', 'amount');
  }
  if (amount + tipTotal <= 0) throw invalidError('Total yang diserahkan harus lebih dari 0', 'amount');
  return { staffName: name, lines, due, tips, tipTotal };
}

/**
 * The work that an amount settles. What lies between two payouts is settled as one, also for less than was earned; the
 * amount fills these gaps in order, and one that gets nothing stays open.
 */
function settledWith(amount: number, lines: readonly CommissionLine[]): CommissionLine[] {
  const gaps: CommissionLine[][] = [[]];
  for (const line of lines) {
    if (isUnpaid(line)) gaps.at(-1)?.push(line);
    else gaps.push([]);
  }
  let left = amount;
  return gaps.flatMap((gap) => {
    const getsSomething = left > 0;
    left -= earnedWith(gap);
    return getsSomething ? gap : [];
  });
}

interface TipHandover {
  payoutId: string;
  payoutNumber: string;
  accountId: string;
  drawerId?: string | null;
  locationId: string;
  at: string;
  staffUserId: string;
  staffName: string;
}

function handOverTips(context: RequestContext, tips: readonly TipLine[], handover: TipHandover): void {
  if (tips.length === 0) return;
  const { payoutId, payoutNumber, accountId, drawerId, locationId, at, staffUserId, staffName } = handover;
  linkTipsToPayout(context, { payoutId, staffUserId, tips, at });
  const total = sumOf(tips.map(({ amount }) => amount));
  recordTipPayoutTransaction(context, {
    accountId,
    drawerId,
    locationId,
    direction: total > 0 ? 'OUT' : 'IN',
    amount: Math.abs(total),
    at,
    refType: 'tip_payout',
    payoutId,
    note: `${payoutNumber} · Tip · ${staffName}`,
  });
}
