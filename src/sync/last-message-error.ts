import type { RequestContext } from '../core/request-context.ts';

/** Why a message of this device hasn't left, in the words of whoever has refused it. Before them stands how often. */
export const loadLastMessageError = ({ database }: RequestContext): string | null =>
  database
    .selectOne<{ error: string }>(
      'SELECT error FROM outgoing_messages WHERE error IS NOT NULL ORDER BY updated_at DESC LIMIT 1',
    )
    ?.error.replace(/^#\d+ /, '') ?? null;
