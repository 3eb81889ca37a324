import { keepPreviousData, useQuery } from '@tanstack/react-query';
import { useEffect, useEffectEvent } from 'react';
import { AppError } from '../../core/errors.ts';
import { call } from '../../screen_pieces/call.ts';
import type { StockCard } from '../stock-card.ts';

/** The card of a variant. It is gone, which is no failure, as soon as somebody takes the goods out of sale. */
export function useStockCard(variantId: string, onGone: () => void): StockCard | null | undefined {
  const { data } = useQuery({
    queryKey: ['loadVariantStockCard', variantId],
    queryFn: () => call.catalog.loadVariantStockCard(variantId).catch(nullWhenNotFound),
    placeholderData: keepPreviousData,
  });
  const leave = useEffectEvent(onGone);
  useEffect(() => {
    if (data === null) leave();
  }, [data]);
  return data;
}

function nullWhenNotFound(error: unknown): null {
  if (error instanceof AppError && error.code === 'NOT_FOUND') return null;
  throw error;
}
