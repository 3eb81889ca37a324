import type { PushData, PushMessages } from '../platform/push-messages.ts';

/** An order whose estimate a customer has answered, or a problem report that the maker's team has answered. */
type Subject = 'order' | 'ticket';

type ForSubjects<Action> = Readonly<Record<Subject, Action>>;

/** What a message is about, and which one; null for one that this version doesn't know. */
function subjectOf({ type, order_id, number }: PushData): [Subject, string] | null {
  if (type === 'workshop_approval' && typeof order_id === 'string' && order_id !== '') return ['order', order_id];
  if (type === 'support_reply' && typeof number === 'string' && /^TK-\d{8}-\d{4,6}$/.test(number)) {
    return ['ticket', number];
  }
  return null;
}

/**
 * Leads messages of the server to what they are about. It is there as long as the app: what somebody taps while the phone
 * is locked opens for who signs in next.
 */
export class PushInbox {
  private readonly waiting = new Map<Subject, string>();
  private open: ForSubjects<(id: string) => void> | null = null;

  /** The answer itself comes with what each subject fetches. */
  constructor(messages: PushMessages, fetch: ForSubjects<() => void>) {
    const launching = subjectOf(messages.launching());
    if (launching) this.waiting.set(...launching);
    messages.watch(({ data, isOpened }) => {
      const about = subjectOf(data);
      if (about === null) return;
      const [subject] = about;
      if (isOpened) this.waiting.set(...about);
      this.deliver();
      // Whoever opens a ticket sees it being fetched.
      if (!isOpened || subject === 'order') fetch[subject]();
    });
  }

  /** Somebody has signed in. Gives what to do when that person leaves. */
  attend(open: ForSubjects<(id: string) => void>): () => void {
    this.open = open;
    this.deliver();
    return () => {
      this.open = null;
    };
  }

  private deliver(): void {
    if (this.open === null) return;
    for (const [subject, id] of this.waiting) this.open[subject](id);
    this.waiting.clear();
  }
}
