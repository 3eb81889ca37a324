import type { PushMessages } from '../push-messages.ts';

/**
 * A browser takes push messages only from a server that signs them, and ours sends none yet. So no device can be reached,
 * and news come with the next sync.
 */
export const pushMessages: PushMessages = {
  token: async () => null,
  watch: () => undefined,
};
