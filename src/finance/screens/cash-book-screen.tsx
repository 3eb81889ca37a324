/*
 * Shows the money movements of a period, with totals on top and one entry per movement below. One
 * search object holds the filters and the order; the controls replace parts of it, and the read
 * takes it whole and brings back the book together with the accounts and staff to filter by. The
 * export is handed the same object, so it follows what is chosen on screen. The sums arrive
 * finished in the book; this code decides which of them to show and how to sign and colour them.
 */
import Balances from '@mui/icons-material/SavingsOutlined';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Card from '@mui/material/Card';
import CardContent from '@mui/material/CardContent';
import Divider from '@mui/material/Divider';
import ListItem from '@mui/material/ListItem';
import Typography from '@mui/material/Typography';
import { AmountRow, SectionHeader, useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import type { MoneyDirection } from '../../cash/account-transactions.ts';
import { shortDateTime } from '../../core/dates.ts';
import { formatRupiah, groupThousands } from '../../core/formats.ts';
import { selectPeriodPreset } from '../../core/periods.ts';
import { call } from '../../screen_pieces/call.ts';
import { ExportButton } from '../../screen_pieces/export-button.tsx';
import { ChipRow, ChoiceChip } from '../../screen_pieces/filters.tsx';
import { TextAndAmount } from '../../screen_pieces/list-row.tsx';
import { ListHead, ListScreen } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { PeriodPicker } from '../../screen_pieces/period-picker.tsx';
import { SelectField } from '../../screen_pieces/select-field.tsx';
import { useMayCall } from '../../screen_pieces/session.tsx';
import { StatusLabel } from '../../screen_pieces/status-labels.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import { BranchFilter } from '../../store/screens/branch-filter.tsx';
import type { CashBook, CashBookRow, CashBookSearch } from '../cash-book.ts';
import { bonusLabel, cashBookRowLabel, includedTaxLabel, leftLabel } from '../cash-book-text.ts';
import { OutletCashScreen } from './outlet-cash-screen.tsx';

/**
 * A null direction means both ways, and it equals the search's first value, so "Semua" is the chip
 * selected at the start. The label also serves as the React key of its chip, so two entries must
 * not share one.
 */
const directions: readonly { direction: MoneyDirection | null; label: string }[] = [
  { direction: null, label: 'Semua' },
  { direction: 'IN', label: 'Masuk' },
  { direction: 'OUT', label: 'Keluar' },
];

/** Where the money of some days came from and went. */
export function CashBookScreen({ branch: firstBranch }: { branch: string | null }) {
  // The branch given to the screen is just the start value: React ignores the argument of useState
  // after the first render, so a later change of that prop doesn't move the filter. The same goes
  // for the preset period. In accountId, userId and direction, null stands for no restriction.
  const [wanted, setWanted] = useState<CashBookSearch>({
    period: selectPeriodPreset('today'),
    branch: firstBranch,
    accountId: null,
    userId: null,
    direction: null,
    order: 'NEWEST',
  });
  // Merges into the newest state rather than into the `wanted` of this render, so two changes made
  // before React renders again both survive. A key that is left out keeps its value, while null
  // clears a filter: after change({ direction: 'IN' }), change({ accountId: null }) still asks for
  // 'IN'.
  const change = (part: Partial<CashBookSearch>) => setWanted((now) => ({ ...now, ...part }));
  // Empty until a read has delivered. Period, direction and order can be changed before that, but
  // the account and staff fields take their options from the page and appear with it, as does the
  // summary. The list gets undefined rows in the meantime, not an empty array.
  const page = useRead(call.finance.loadCashBook, wanted);
  const { push } = useNavigator();
  // useMayCall gives a function that is asked about one server call. The permission is thus tied
  // to loading the outlet cash itself, and the button to the balances is left out when that call
  // isn't allowed.
  const seesBalances = useMayCall()(call.finance.loadOutletCash);
  // One chip serves both orders: its label names the order in force, and a tap asks for the other
  // one, so NEWEST becomes LARGEST and then NEWEST again. It is never drawn as selected, since it
  // has no off state.
  const isLargestFirst = wanted.order === 'LARGEST';
  return (
    <ListScreen
      title="Kas & bank"
      actions={
        <>
          <BranchFilter value={wanted.branch} onChange={(branch) => change({ branch })} />
          <ExportButton makeFile={call.finance.exportCashBook} wanted={wanted} formats={['xlsx', 'csv', 'pdf']} />
        </>
      }
    >
      <ListHead>
        {seesBalances && (
          <Button
            variant="outlined"
            startIcon={<Balances />}
            onClick={() => push(<OutletCashScreen branch={wanted.branch} />)}
          >
            Lihat saldo (Kas & setoran)
          </Button>
        )}
        <PeriodPicker period={wanted.period} onChanged={(period) => change({ period })} />
        <ChipRow>
          {directions.map(({ direction, label }) => (
            <ChoiceChip
              key={label}
              label={label}
              selected={direction === wanted.direction}
              onClick={() => change({ direction })}
            />
          ))}
          <ChoiceChip
            label={isLargestFirst ? 'Urut: terbesar' : 'Urut: terbaru'}
            selected={false}
            onClick={() => change({ order: isLargestFirst ? 'NEWEST' : 'LARGEST' })}
          />
        </ChipRow>
        {page && (
          <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1, '& > *': { flex: '1 1 8.5rem' } }}>
            <SelectField
              label="Akun"
              value={wanted.accountId}
              options={[{ id: null, name: 'Semua akun' }, ...page.accounts]}
              onChange={(accountId) => change({ accountId })}
            />
            <SelectField
              label="Pegawai"
              value={wanted.userId}
              options={[{ id: null, name: 'Semua pegawai' }, ...page.staff]}
              onChange={(userId) => change({ userId })}
            />
          </Box>
        )}
        {page && <Summary book={page.book} />}
      </ListHead>
      <LongList rows={page?.book.rows} idOf={({ id }) => id} empty="Tidak ada mutasi">
        {(row) => <Entry row={row} />}
      </LongList>
    </ListScreen>
  );
}

/**
 * Some rows depend on their figure. The tax row is hidden at exactly 0, so a negative tax would
 * still be shown, whereas the bonus and prive rows need a sum above 0. The section per employee
 * goes away when nobody has movements, and a user without a name is listed as "Sistem".
 */
function Summary({ book }: { book: CashBook }) {
  const { inTotal, outTotal, revenue, includedTax, expenseTotal, bonusTotal, netProfit, priveTotal } = book;
  // `count` may be larger than the number of rows that came along. With a count of 1200 and 500
  // rows, the heading speaks of 1200 movements and the notice below it says that the first 500 are
  // shown. When both are equal, the notice is left out.
  const { byUser, count, rows } = book;
  return (
    <div>
      <Card>
        <CardContent>
          <AmountRow strong label="Pemasukan" value={formatRupiah(inTotal)} color="success.main" />
          <AmountRow strong label="Pengeluaran" value={formatRupiah(outTotal)} color="error.main" />
          <Divider sx={{ my: 1 }} />
          <AmountRow label="Omzet penjualan" value={formatRupiah(revenue)} />
          {includedTax !== 0 && <AmountRow label={includedTaxLabel} value={formatRupiah(includedTax)} />}
          <AmountRow label="Biaya (pengeluaran, tanpa prive)" value={formatRupiah(expenseTotal)} />
          {bonusTotal > 0 && <AmountRow label={bonusLabel(book)} value={formatRupiah(bonusTotal)} />}
          <AmountRow strong label={leftLabel} value={formatRupiah(netProfit)} />
          {priveTotal > 0 && <AmountRow label="Prive (uang pribadi pemilik)" value={formatRupiah(priveTotal)} />}
          <Typography variant="body2" color="textSecondary" sx={{ mt: 1 }}>
            Transfer antar akun & setoran tidak dihitung sebagai pemasukan / pengeluaran. Sisa itu belum dikurangi modal
            (harga pokok) barang yang terjual.
          </Typography>
        </CardContent>
      </Card>
      {byUser.length > 0 && (
        <>
          <SectionHeader title="Per pegawai" />
          <Card sx={{ px: 2, py: 1 }}>
            {byUser.map((user) => (
              <AmountRow
                key={user.userId}
                label={`${user.name ?? 'Sistem'} (${groupThousands(user.count)})`}
                value={
                  <>
                    +{formatRupiah(user.inTotal)} / {/* A browser may break the line behind the minus. */}
                    <Box component="span" sx={{ whiteSpace: 'nowrap' }}>
                      -{formatRupiah(user.outTotal)}
                    </Box>
                  </>
                }
              />
            ))}
          </Card>
        </>
      )}
      <SectionHeader title={`Mutasi (${groupThousands(count)})`} />
      {count > rows.length && (
        <Typography color="textSecondary">
          Yang tampil hanya {rows.length} mutasi pertama. File ekspor berisi semuanya.
        </Typography>
      )}
    </div>
  );
}

/**
 * The sign is written here from the direction, in front of the formatted amount, so `amount` has
 * to come without a sign of its own. A missing or empty note leaves the label alone, without the
 * dot that otherwise joins the two.
 */
function Entry({ row }: { row: CashBookRow }) {
  const { at, direction, amount, category, note, accountName, userName } = row;
  const label = cashBookRowLabel(row);
  // Whatever isn't 'IN' is drawn as money going out. The colour chosen here gives way to grey for
  // a TRANSFER, which counts neither as income nor as expense, but the sign stays: a transfer of
  // 50000 out of an account is a grey minus amount, not a red one.
  const [sign, color] = direction === 'IN' ? ['+', 'success.main'] : ['-', 'error.main'];
  return (
    <ListItem component="div" divider>
      <TextAndAmount
        amount={
          <Box component="span" sx={{ color: category === 'TRANSFER' ? 'text.secondary' : color }}>
            {sign}
            {formatRupiah(amount)}
          </Box>
        }
      >
        <Typography>{note ? `${label} · ${note}` : label}</Typography>
        <Box sx={{ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 1, color: 'text.secondary' }}>
          <Typography variant="body2">{shortDateTime(at)}</Typography>
          <StatusLabel tone="secondary">{accountName}</StatusLabel>
          {userName && <Typography variant="body2">{userName}</Typography>}
        </Box>
      </TextAndAmount>
    </ListItem>
  );
}
