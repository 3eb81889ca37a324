/*
 * Draws debts for lists and for a page of their own: totals, tabs, one row per debt, its facts and
 * its payments. It keeps no state; values come in as props, and taps go back through callbacks.
 * Whether a debt is late is read from its days overdue, and what is left to pay is the amount less
 * what was paid, shown while the status is OPEN.
 */
import Late from '@mui/icons-material/EventBusyOutlined';
import OnTime from '@mui/icons-material/EventNoteOutlined';
import Card from '@mui/material/Card';
import Typography from '@mui/material/Typography';
import { AmountRow, SectionHeader } from 'kovani_mobile_ui';
import type { ReactNode } from 'react';
import { formatDayMonthTime } from '../core/dates.ts';
import { type Debt, type DebtPayment, type DebtTab, debtStatusLabel, debtStatusWord, debtTabs } from '../core/debts.ts';
import { formatLongDate } from '../core/due-dates.ts';
import { formatRupiah } from '../core/formats.ts';
import { ChipRow, ChoiceChip } from './filters.tsx';
import { CardList, ListRow } from './list-row.tsx';

// What debts of customers and debts to suppliers look like, on lists and on a page of their own.

const lateColor = (isLate: boolean) => (isLate ? 'late.main' : undefined);

/**
 * Sums that the caller has already made; nothing here adds up debts or checks that the overdue
 * part fits into the total.
 */
interface DebtTotals {
  openCount: number;
  totalOutstanding: number;
  overdueOutstanding: number;
}

/**
 * The overdue row stays when its sum is zero, only without the colour, so the card keeps its
 * height. Children come below both rows.
 */
export const DebtSummary = ({ id, totals, children }: { id: string; totals: DebtTotals; children?: ReactNode }) => (
  <Card data-testid={id} sx={{ px: 2, py: 1 }}>
    <AmountRow label={`Belum lunas (${totals.openCount})`} value={formatRupiah(totals.totalOutstanding)} strong />
    <AmountRow
      label="Lewat jatuh tempo"
      value={formatRupiah(totals.overdueOutstanding)}
      color={lateColor(totals.overdueOutstanding > 0)}
    />
    {children}
  </Card>
);

interface DebtTabRowProps {
  /** The stable key; that of each tab ends with its name. */
  id: string;
  value: DebtTab;
  onChange: (tab: DebtTab) => void;
  /** Further filters. */
  children?: ReactNode;
}

/**
 * The chips follow the order of the keys in `debtTabs`, so a tab added there appears here by
 * itself. The cast is needed because `Object.keys` gives plain strings.
 */
export const DebtTabRow = ({ id, value, onChange, children }: DebtTabRowProps) => (
  <ChipRow>
    {(Object.keys(debtTabs) as DebtTab[]).map((tab) => (
      <ChoiceChip
        key={tab}
        id={`${id}-${tab}`}
        label={debtTabs[tab]}
        selected={tab === value}
        onClick={() => onChange(tab)}
      />
    ))}
    {children}
  </ChipRow>
);

interface DebtItemProps {
  debt: Debt;
  /** Who owes, or is owed. */
  name: string;
  /** The papers behind it. */
  references: readonly (string | null)[];
  selected: boolean;
  id: string;
  onClick: () => void;
}

/**
 * An open debt shows what is left, any other its full amount: with 500,000 owed and 200,000 paid
 * the row says 300,000 while OPEN and 500,000 afterwards. The details drop repeats and blanks but
 * keep their order, so number "A-1" with references "A-1" and null gives "A-1" once, followed by
 * the status label.
 */
export function DebtItem({ debt, name, references, selected, id, onClick }: DebtItemProps) {
  const { number, status, amount, paidAmount, daysOverdue } = debt;
  return (
    <ListRow
      icon={daysOverdue > 0 ? <Late sx={{ color: 'late.main' }} /> : <OnTime />}
      alert={daysOverdue > 0 && debtStatusLabel(debt)}
      title={name}
      // A debt may have the number of the paper behind it.
      details={[...new Set([number, ...references, debtStatusLabel(debt)])].filter(Boolean).join(' · ')}
      amount={formatRupiah(status === 'OPEN' ? amount - paidAmount : amount)}
      state={debtStatusWord(status)}
      selected={selected}
      data-testid={id}
      onClick={onClick}
    />
  );
}

interface DebtFactsProps {
  debt: Debt;
  amountLabel: string;
  /** For what was paid beyond the debt. */
  overpaidLabel: string;
  /** The stable key of what is left to pay. */
  restId: string;
  /** Who owes, or is owed, and what for. */
  children: ReactNode;
}

/**
 * The overpaid row needs both the status PAID and more paid than owed: 120,000 paid on 100,000
 * gives 20,000. The last row keeps the same key in both of its forms, so whatever looks it up
 * finds the rest of an open debt or the status word of another.
 */
export function DebtFacts({ debt, amountLabel, overpaidLabel, restId, children }: DebtFactsProps) {
  const { at, dueDate, daysOverdue, amount, paidAmount, status } = debt;
  // Shared by the due date and the days late, so that both change colour together.
  const color = lateColor(daysOverdue > 0);
  return (
    <Card sx={{ px: 2, py: 1, mb: 2 }}>
      {children}
      <AmountRow label="Tanggal" value={formatDayMonthTime(at)} />
      <AmountRow label="Jatuh tempo" value={dueDate ? formatLongDate(dueDate) : 'Tidak ditentukan'} color={color} />
      {daysOverdue > 0 && <AmountRow label="Keterlambatan" value={`${daysOverdue} hari`} color={color} />}
      <AmountRow label={amountLabel} value={formatRupiah(amount)} />
      <AmountRow label="Sudah dibayar" value={formatRupiah(paidAmount)} />
      {status === 'PAID' && paidAmount > amount && (
        <AmountRow label={overpaidLabel} value={formatRupiah(paidAmount - amount)} strong />
      )}
      <div data-testid={restId}>
        {status === 'OPEN' ? (
          <AmountRow label="Sisa" value={formatRupiah(amount - paidAmount)} strong />
        ) : (
          <AmountRow label="Status" value={debtStatusWord(status)} strong />
        )}
      </div>
    </Card>
  );
}

/**
 * Generic, so that `labelOf` gets the caller's own kind of payment with its extra fields, not just
 * what all payments have in common.
 */
interface DebtPaymentsProps<Payment extends DebtPayment> {
  payments: readonly Payment[];
  /** How it was paid. */
  labelOf: (payment: Payment) => string;
}

/**
 * Payments appear in the order given, without sorting. Their ids serve as keys and so must differ
 * within one list. A missing account, user or note is null and leaves no gap, because the entry
 * joins only the details that have text.
 */
export const DebtPayments = <Payment extends DebtPayment>({ payments, labelOf }: DebtPaymentsProps<Payment>) => (
  <>
    <SectionHeader title="Riwayat pembayaran" />
    {payments.length === 0 && <Typography color="textSecondary">Belum ada pembayaran.</Typography>}
    <CardList gap={1}>
      {payments.map((payment) => (
        <DebtEntry
          key={payment.id}
          title={`${labelOf(payment)} · ${formatRupiah(payment.amount)}`}
          details={[formatDayMonthTime(payment.at), payment.accountName, payment.userName, payment.note]}
        />
      ))}
    </CardList>
  </>
);

/** Something that happened to a debt. */
export const DebtEntry = ({ title, details }: { title: string; details: readonly (string | null)[] }) => (
  <Card sx={{ px: 2, py: 1 }}>
    <Typography sx={{ fontWeight: 600, overflowWrap: 'anywhere', whiteSpace: 'pre-line' }}>{title}</Typography>
    <Typography variant="body2" color="textSecondary" sx={{ overflowWrap: 'anywhere' }}>
      {details.filter(Boolean).join(' · ')}
    </Typography>
  </Card>
);
