import Money from '@mui/icons-material/PaymentsOutlined';
import Percent from '@mui/icons-material/Percent';
import Typography from '@mui/material/Typography';
import { useNavigator } from 'kovani_mobile_ui';
import { formatRupiah } from '../../core/formats.ts';
import { ListRow } from '../../screen_pieces/list-row.tsx';
import { ListHead } from '../../screen_pieces/list-screen.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import type { CommissionRuleRow } from '../commission-rules.ts';
import { formatRuleValue } from '../rule-value.ts';
import type { CommissionRulesPage } from '../rules-page.ts';
import { tradeWords } from '../trade-words.ts';
import { RuleDialog } from './rule-dialog.tsx';

/** By which rules staff earns its commissions. */
export function CommissionRules({ page }: { page: CommissionRulesPage }) {
  const { showDialog } = useNavigator();
  return (
    <>
      <ListHead>
        <Typography variant="body2" color="textSecondary">
          Aturan paling khusus yang dipakai: per {tradeWords.item} lebih dulu, lalu per {tradeWords.group}, lalu semua
          layanan; aturan untuk mekanik tertentu mengalahkan aturan untuk semua mekanik.
        </Typography>
      </ListHead>
      <LongList rows={page.rules} idOf={({ id }) => id} empty="Belum ada aturan komisi">
        {(rule) => <RuleRow rule={rule} onClick={() => showDialog(<RuleDialog rule={rule} choices={page} />)} />}
      </LongList>
    </>
  );
}

function RuleRow({ rule, onClick }: { rule: CommissionRuleRow; onClick: () => void }) {
  const { staffName, targetName, type, value, active } = rule;
  const isPercent = type === 'PERCENT';
  return (
    <ListRow
      icon={isPercent ? <Percent /> : <Money />}
      title={`${staffName ?? 'Semua mekanik'} · ${targetName ?? 'semua layanan'}`}
      details={
        isPercent
          ? `${formatRuleValue(rule)} dari nilai layanan (setelah diskon)`
          : `${formatRupiah(value)} per ${tradeWords.unit}`
      }
      state={!active && 'Nonaktif'}
      onClick={onClick}
    />
  );
}
