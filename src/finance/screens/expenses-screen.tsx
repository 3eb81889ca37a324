/*
 * Lists the expenses of a period and branch with their total, and leads to the form for a new one,
 * to the categories and to the details of each row. One search object ties it together: the
 * pickers change it, the read loads by it, and the long list is given it along with the rows. What
 * the read brings back also decides whether outlets are named.
 */
import Spent from '@mui/icons-material/CallMade';
import Person from '@mui/icons-material/PersonOutlined';
import Categories from '@mui/icons-material/SellOutlined';
import IconButton from '@mui/material/IconButton';
import Typography from '@mui/material/Typography';
import { AmountRow, useNavigator } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { periodLabel, selectPeriodPreset } from '../../core/periods.ts';
import { call } from '../../screen_pieces/call.ts';
import { ListRow } from '../../screen_pieces/list-row.tsx';
import { ListHead, ListScreen } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { PeriodPicker } from '../../screen_pieces/period-picker.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useLongSearch } from '../../screen_pieces/use-long-search.ts';
import { useRead } from '../../screen_pieces/use-read.ts';
import { BranchFilter } from '../../store/screens/branch-filter.tsx';
import type { ExpenseRow } from '../expense-list.ts';
import { expenseDetails, expenseTitle } from '../expense-text.ts';
import { ExpenseCategoriesScreen } from './expense-categories-screen.tsx';
import { ExpenseFormScreen } from './expense-form-screen.tsx';
import { ExpenseSheet } from './expense-sheet.tsx';

/** What the business has paid, and what its owner took home. */
export function ExpensesScreen({ branch: firstBranch }: { branch: string | null }) {
  const { push, showSheet } = useNavigator();
  // Starts with today and the branch the screen was opened with. The whole object, not just its
  // `wanted` part, goes to LongList as its search, so both work on the same one.
  const list = useLongSearch({ period: selectPeriodPreset('today'), branch: firstBranch });
  // While nothing is loaded, the totals are left out instead of being shown as zero. Their label
  // takes the period from `found`, not from the search, so the sum is named after the period it
  // was loaded for.
  const found = useRead(call.finance.loadExpenses, list.wanted);
  // Guards the button to the categories; the one for recording an expense doesn't depend on it.
  const mayManage = useMay('finance.manage');
  const { period, branch } = list.wanted;
  // Null both before the first result and when the result names no outlet. Otherwise it does two
  // things: the head says where new expenses are booked, and the rows are told to show their
  // outlet.
  const outletOfNew = found?.outletOfNew ?? null;
  return (
    <ListScreen
      title="Pengeluaran"
      add={{ label: 'Catat pengeluaran', id: 'expense-add', onClick: () => push(<ExpenseFormScreen />) }}
      actions={
        <>
          <BranchFilter value={branch} onChange={(chosen) => list.change({ branch: chosen })} />
          {mayManage && (
            <IconButton aria-label="Kategori pengeluaran" onClick={() => push(<ExpenseCategoriesScreen />)}>
              <Categories />
            </IconButton>
          )}
        </>
      }
    >
      <ListHead>
        <PeriodPicker period={period} onChanged={(chosen) => list.change({ period: chosen })} />
        {found && (
          <div>
            <AmountRow
              strong
              label={`Total pengeluaran ${periodLabel(found.period).toLowerCase()}`}
              value={formatRupiah(found.total)}
            />
            {found.priveTotal > 0 && (
              <AmountRow label="Prive (uang pribadi pemilik)" value={formatRupiah(found.priveTotal)} />
            )}
          </div>
        )}
        {outletOfNew !== null && (
          <Typography variant="body2" color="textSecondary">
            Pengeluaran baru dicatat di cabang HP ini ({outletOfNew}).
          </Typography>
        )}
      </ListHead>
      <LongList rows={found?.expenses} idOf={({ id }) => id} search={list} empty="Belum ada pengeluaran">
        {(expense) => (
          <ExpenseItem
            expense={expense}
            showsOutlet={outletOfNew !== null}
            onClick={() => showSheet(<ExpenseSheet expense={expense} />)}
          />
        )}
      </LongList>
    </ListScreen>
  );
}

interface ExpenseItemProps {
  expense: ExpenseRow;
  /**
   * Handed on to expenseDetails, which builds the line below the title. It is the same for all
   * rows of the list, as it follows from the result as a whole.
   */
  showsOutlet: boolean;
  onClick: () => void;
}

/**
 * The amount is negated for display, so an expense of 50000 appears as minus 50000. Prive gets the
 * icon of a person instead of the one for spending. A voided expense stays in the list with its
 * title struck through, while its amount is written like the others.
 */
function ExpenseItem({ expense, showsOutlet, onClick }: ExpenseItemProps) {
  const { number, isPrive, isVoided, amount } = expense;
  const title = expenseTitle(expense);
  return (
    <ListRow
      data-testid={`expense-${number}`}
      icon={isPrive ? <Person /> : <Spent />}
      title={isVoided ? <s>{title}</s> : title}
      details={expenseDetails(expense, showsOutlet)}
      amount={formatRupiah(-amount)}
      onClick={onClick}
    />
  );
}
