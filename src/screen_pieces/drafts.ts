import { useClosed } from 'kovani_mobile_ui';
import { useEffect, useEffectEvent, useSyncExternalStore } from 'react';
import { call } from './call.ts';
import { reportError } from './error-reports.ts';
import { useFeedback } from './feedback.tsx';

/**
 * Something begun and not finished, such as the open cart. It outlives the page, which a phone throws away while its
 * user looks into another app, and an update of the app. It is gone with the screen that it belongs to. What a later
 * version couldn't read any more needs a new name there.
 */
export class Draft<Value> {
  private value: Value;
  private saving: Promise<void> | null = null;
  private isOpen = false;
  private readonly watchers = new Set<() => void>();

  /** Without a name it is kept nowhere, for what is soon done again. */
  constructor(
    private readonly name: string | undefined,
    private readonly empty: Value,
    /** What may be kept of it: no PIN. */
    private readonly withoutSecrets = (value: Value): Value => value,
  ) {
    this.value = empty;
  }

  current = (): Value => this.value;

  watch = (watcher: () => void): (() => void) => {
    this.watchers.add(watcher);
    return () => this.watchers.delete(watcher);
  };

  change = (change: (value: Value) => Value): void => {
    this.value = change(this.value);
    for (const watcher of this.watchers) watcher();
    if (this.name !== undefined) this.saving ??= this.save(this.name);
  };

  /** Gives what a lost page has left behind, and undefined when there is nothing, or nothing that is wanted. */
  async open(closed: AbortSignal, isWanted: IsWanted<Value>): Promise<Value | undefined> {
    if (this.isOpen || this.name === undefined) return undefined;
    this.isOpen = true;
    closed.addEventListener('abort', () => {
      this.isOpen = false;
      this.change(() => this.empty);
    });
    await this.saving;
    const left = (await call.app.loadDraft(this.name)) as Value | undefined;
    if (left === undefined || closed.aborted) return undefined;
    const goesOn = await isWanted(left);
    if (closed.aborted) return undefined;
    this.change(() => (goesOn ? left : this.empty));
    return goesOn ? left : undefined;
  }

  /** One change at a time, and of those that come meanwhile only the last. */
  private async save(name: string): Promise<void> {
    try {
      let kept: Value;
      do {
        kept = this.value;
        await (kept === this.empty ? call.app.dropDraft(name) : call.app.keepDraft(name, this.withoutSecrets(kept)));
      } while (kept !== this.value);
    } catch (error) {
      reportError('runtime', error);
    } finally {
      this.saving = null;
    }
  }
}

type IsWanted<Value> = (left: Value) => boolean | Promise<boolean>;

/** The present value of a draft, which is open as long as the screen is. `onReturned` hears what a lost page has left. */
export function useDraft<Value>(
  draft: Draft<Value>,
  onReturned?: (value: Value) => void,
  isWanted: IsWanted<Value> = () => true,
): Value {
  const { showMessage } = useFeedback();
  const closed = useClosed();
  const open = useEffectEvent(async () => {
    const left = await draft.open(closed, isWanted);
    if (left === undefined) return;
    showMessage('Dibuka lagi seperti tadi');
    onReturned?.(left);
  });
  useEffect(() => void open(), []);
  return useSyncExternalStore(draft.watch, draft.current);
}
