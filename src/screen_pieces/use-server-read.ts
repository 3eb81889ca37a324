import { useQuery } from '@tanstack/react-query';
import { errorMessageText } from '../core/errors.ts';
import type { Operation } from './call.ts';

export interface ServerReading<Result> {
  answer: Result | undefined;
  /** Why there is no answer, in words for the user. */
  failure: string | undefined;
  isAsking: boolean;
  askAgain: () => void;
}

/**
 * What an operation hears from the server. It is asked once, when the screen opens: changes in the store say nothing about
 * it, and each question takes a connection. To be without one is no failure of the screen.
 */
export function useServerRead<Args extends unknown[], Result>(
  operation: Operation<Args, Result>,
  ...args: Args
): ServerReading<Result> {
  const { data, error, isFetching, refetch } = useQuery({
    queryKey: [operation.name, ...args],
    queryFn: () => operation(...args),
    staleTime: 'static',
    throwOnError: false,
  });
  return {
    answer: data,
    failure: error === null ? undefined : errorMessageText(error),
    isAsking: isFetching,
    askAgain: () => void refetch(),
  };
}
