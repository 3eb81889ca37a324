import GoodsIn from '@mui/icons-material/MoveToInboxOutlined';
import Box from '@mui/material/Box';
import Button from '@mui/material/Button';
import Stack from '@mui/material/Stack';
import Typography from '@mui/material/Typography';
import { AmountRow, MaxWidthContainer, Screen, useNavigator } from 'kovani_mobile_ui';
import { useState } from 'react';
import { formatQtyMilli, formatQtyWithUnit, formatRupiah } from '../../core/formats.ts';
import { sumOf } from '../../core/sum-of.ts';
import { call } from '../../screen_pieces/call.ts';
import { ListRow, pageWideLists, TickMark } from '../../screen_pieces/list-row.tsx';
import { LongList } from '../../screen_pieces/long-list.tsx';
import { useMay } from '../../screen_pieces/session.tsx';
import { useRead } from '../../screen_pieces/use-read.ts';
import type { ReorderSuggestion } from '../reorder-suggestions.ts';
import { GoodsReceiptFormScreen } from './goods-receipt-form-screen.tsx';

/** What runs out, ready to be ordered. */
export function ReorderScreen() {
  const { push } = useNavigator();
  const found = useRead(call.purchasing.listReorderSuggestions);
  const maySetMinimum = useMay('catalog.manage');
  /** Everything is ticked until somebody says otherwise. */
  const [excluded, setExcluded] = useState<ReadonlySet<string>>(new Set());
  const suggestions = found?.suggestions ?? [];
  const chosen = suggestions.filter(({ variantId }) => !excluded.has(variantId));

  const toggle = (variantId: string) =>
    setExcluded((now) => {
      const others = new Set(now);
      if (!others.delete(variantId)) others.add(variantId);
      return others;
    });
  const order = async () => {
    await push(
      <GoodsReceiptFormScreen
        wanted={chosen.map(({ variantId, suggestedQtyMilli }) => ({ variantId, qtyMilli: suggestedQtyMilli }))}
      />,
    );
    setExcluded(new Set());
  };
  return (
    <Screen
      title={['Saran belanja', found?.outletName].filter(Boolean).join(' · ')}
      footer={
        found?.mayOrder &&
        suggestions.length > 0 && (
          <MaxWidthContainer>
            <Typography sx={{ mb: 1 }}>Setelah barangnya datang:</Typography>
            <Button
              variant="contained"
              size="large"
              fullWidth
              startIcon={<GoodsIn />}
              disabled={chosen.length === 0}
              data-testid="reorder-create"
              onClick={order}
            >
              Buat barang masuk ({chosen.length})
            </Button>
          </MaxWidthContainer>
        )
      }
    >
      {found && (
        <MaxWidthContainer>
          <Typography variant="body2" color="textSecondary">
            {suggestions.length === 0
              ? `Semua stok masih di atas batas minimum. ${maySetMinimum ? 'Atur' : 'Minta pemilik mengatur'} "Stok minimum" di tiap produk agar saran muncul.`
              : 'Barang di bawah stok minimum. Saran beli = sampai 2× stok minimum. Centang yang mau dibeli.'}
          </Typography>
          {suggestions.length > 0 && (
            <>
              <Stack direction="row" sx={{ flexWrap: 'wrap', columnGap: 1 }}>
                <Button onClick={() => setExcluded(new Set())}>Pilih semua</Button>
                <Button onClick={() => setExcluded(new Set(suggestions.map(({ variantId }) => variantId)))}>
                  Kosongkan
                </Button>
              </Stack>
              <Box sx={{ mx: -2, ...pageWideLists }}>
                <LongList rows={suggestions} idOf={({ variantId }) => variantId}>
                  {(suggestion) => (
                    <SuggestionRow
                      suggestion={suggestion}
                      checked={!excluded.has(suggestion.variantId)}
                      onToggle={() => toggle(suggestion.variantId)}
                    />
                  )}
                </LongList>
              </Box>
              <AmountRow
                label={`Perkiraan biaya (${chosen.length} barang)`}
                value={formatRupiah(sumOf(chosen.map(({ estimatedCost }) => estimatedCost)))}
                strong
              />
            </>
          )}
        </MaxWidthContainer>
      )}
    </Screen>
  );
}

interface SuggestionRowProps {
  suggestion: ReorderSuggestion;
  checked: boolean;
  onToggle: () => void;
}

function SuggestionRow({ suggestion, checked, onToggle }: SuggestionRowProps) {
  const { variantId, name, unitCode, onHandMilli, minStockMilli, suggestedQtyMilli, estimatedCost } = suggestion;
  const stock = `Stok ${formatQtyMilli(onHandMilli)}`;
  return (
    <ListRow
      icon={<TickMark ticked={checked} />}
      title={name}
      details={`${stock} · minimum ${formatQtyWithUnit(minStockMilli, unitCode)}`}
      alert={onHandMilli <= 0 && stock}
      amount={`Beli ${formatQtyWithUnit(suggestedQtyMilli, unitCode)}`}
      state={`± ${formatRupiah(estimatedCost)}`}
      role="checkbox"
      aria-checked={checked}
      data-testid={`reorder-${variantId}`}
      onClick={onToggle}
    />
  );
}
