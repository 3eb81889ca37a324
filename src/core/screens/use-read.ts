import { keepPreviousData, QueryClient, useQuery } from '@tanstack/react-query';
import { AppError } from '../errors.ts';
import type { Operation } from './call.ts';

/** What screens still ask for while their user signs out fails, and nobody needs to know: the sign-in is on its way. */
const isWorthTelling = (error: unknown): boolean => !(error instanceof AppError && error.code === 'UNAUTHENTICATED');

/**
 * What screens have read. It stays right until the worker says that something changed, and is forgotten when its screen
 * closes: an answer of yesterday must not stand in a form of today.
 */
export const readings = new QueryClient({
  defaultOptions: {
    queries: {
      networkMode: 'always',
      retry: false,
      staleTime: Number.POSITIVE_INFINITY,
      gcTime: 0,
      throwOnError: isWorthTelling,
    },
  },
});

/**
 * What an operation gives, read again whenever the store changes. Undefined only until the first answer; with other
 * arguments the former answer stays until the new one is there. A failure goes to the screen's error page.
 */
export function useRead<Args extends unknown[], Result>(
  operation: Operation<Args, Result>,
  ...args: Args
): Result | undefined {
  const { data } = useQuery({
    queryKey: [operation.name, ...args],
    // An operation that finds nothing may say so with undefined, which a reading can't hold.
    queryFn: async () => (await operation(...args)) ?? (null as Result),
    placeholderData: keepPreviousData,
  });
  return data;
}
