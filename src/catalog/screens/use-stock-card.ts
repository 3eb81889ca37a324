import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { useEffect, useEffectEvent } from 'react';
import { AppError } from '../../core/errors.ts';
import { call } from '../../core/screens/call.ts';
import type { StockCard } from '../stock-card.ts';

/** The card of a variant. Once its goods are taken out of sale there is none any more, which is no failure. */
export function useStockCard(variantId: string, onGone: () => void): StockCard | undefined {
  const { data, isRefetchError, isFetching } = useQuery({
    queryKey: ['loadVariantStockCard', variantId],
    queryFn: () => call.loadVariantStockCard(variantId),
    placeholderData: keepPreviousData,
    throwOnError: (error, { state }) =>
      state.data === undefined || !(error instanceof AppError && error.code === 'NOT_FOUND'),
  });
  const isGone = isRefetchError && !isFetching;
  const leave = useEffectEvent(onGone);
  useEffect(() => {
    if (isGone) leave();
  }, [isGone]);
  return data;
}
