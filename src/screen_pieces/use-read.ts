import { keepPreviousData, type Query, QueryClient, type QueryState, useQuery } from '@tanstack/react-query';
import { useState } from 'react';
import type { RestsOn } from '../core/database/database.ts';
import { AppError } from '../core/errors.ts';
import type { Reading } from '../core/worker-protocol.ts';
import { type Operation, readOnce } from './call.ts';
import { keyText } from './key-text.ts';

/** What screens still ask for while their user signs out fails, and nobody needs to know: the sign-in is on its way. */
const isWorthTelling = (error: unknown): boolean => !(error instanceof AppError && error.code === 'UNAUTHENTICATED');

/** How long an answer is one of today. */
function timeToMidnight({ state }: { state: { dataUpdatedAt: number } }): number {
  const readAt = new Date(state.dataUpdatedAt);
  return new Date(readAt.getFullYear(), readAt.getMonth(), readAt.getDate() + 1).getTime() - readAt.getTime();
}

/**
 * What screens have read. It stays right until the worker says that something changed or a new day begins, and is
 * forgotten when its screen closes: an answer of yesterday must not stand in a form of today.
 */
export const readings = new QueryClient({
  defaultOptions: {
    queries: {
      networkMode: 'always',
      retry: false,
      staleTime: timeToMidnight,
      gcTime: 0,
    },
  },
});

/**
 * Reads again what screens show and what may be another now that such tables have changed; without their names, all of it.
 * A screen that still waits for its first answer would only go on waiting for it, and that answer is older than the change:
 * so it begins anew.
 */
export async function readAgain(changed: RestsOn = null): Promise<void> {
  const isOld = (query: Query) => !isAskedOnce(query) && mayBeOld(query.state, changed);
  const old = new Set(readings.getQueryCache().findAll({ predicate: isOld }));
  const predicate = (query: Query) => old.has(query);
  await readings.cancelQueries({ predicate });
  await readings.invalidateQueries({ predicate });
}

/** What the server was asked is left alone, also while its answer is on its way: that may be what changed the store. */
const isAskedOnce = ({ observers }: Query): boolean => observers.some(({ options }) => options.staleTime === 'static');

/** The clock changes answers too, and nobody says so: after a minute, any change is an occasion to look again. */
function mayBeOld({ data, status, fetchStatus, dataUpdatedAt }: QueryState, changed: RestsOn): boolean {
  const { restsOn = null } = (data ?? {}) as Partial<Reading>;
  const isKnown = status === 'success' && fetchStatus === 'idle' && Date.now() - dataUpdatedAt < 60_000;
  return !isKnown || !changed || !restsOn || changed.some((table) => restsOn.includes(table));
}

/**
 * What an operation gives, read again when the store has changed. Undefined only until the first answer; with other
 * arguments the former answer stays until the new one is there. A failure goes to the screen's error page.
 *
 * While an answer is on its way nothing else is asked for. So a search that is typed faster than a slow phone answers
 * skips what stood there in between.
 */
export function useRead<Args extends unknown[], Result>(
  operation: Operation<Args, Result>,
  ...args: Args
): Result | undefined {
  return useAnswer(operation, args, isWorthTelling).data;
}

const everyMinute = { staleTime: 60_000, refetchInterval: 60_000 };
/** For a screen that is looked at all night. Others read again when somebody comes back to them. */
const everyDay = { refetchInterval: timeToMidnight };

/** The same for what the clock changes too: an order gets late, a shop closes, and nobody has touched the store. */
export function useReadByTheClock<Args extends unknown[], Result>(
  operation: Operation<Args, Result>,
  ...args: Args
): Result | undefined {
  return useAnswer(operation, args, isWorthTelling, everyMinute).data;
}

/** The same for what may be gone, or out of the user's reach: the refusal is there to be shown in its place. */
export function useReadOrRefusal<Args extends unknown[], Result>(
  operation: Operation<Args, Result>,
  ...args: Args
): { answer: Result | undefined; refusal: string | undefined } {
  const { data, error } = useAnswer(operation, args, (failure) => !(failure instanceof AppError));
  return { answer: error ? undefined : data, refusal: error?.message };
}

/** An operation that finds nothing may say so with undefined, which would mean that there is no answer yet. */
const answerOf = <Result>({ answer }: Reading<Result>): Result => answer ?? (null as Result);

function useAnswer<Args extends unknown[], Result>(
  operation: Operation<Args, Result>,
  args: Args,
  throwOnError: (error: Error) => boolean,
  aging: typeof everyMinute | typeof everyDay = everyDay,
) {
  const [asked, setAsked] = useState(args);
  const answer = useQuery({
    queryKey: [operation.name, ...asked],
    queryKeyHashFn: keyText,
    queryFn: () => readOnce(operation, asked),
    select: answerOf<Result>,
    placeholderData: keepPreviousData,
    throwOnError,
    ...aging,
  });
  // In this order: who looks at "isFetching" is drawn anew whenever a reading begins and ends.
  if (keyText(asked) !== keyText(args) && !answer.isFetching) setAsked(args);
  return answer;
}
