import { shareFile } from '../platform/browser/share.ts';
import type { SharedFile } from '../platform/share.ts';
import type { Operation } from './call.ts';
import { useFeedback } from './feedback.tsx';
import { useAction } from './use-action.ts';
import { type LongAction, useLongAction } from './use-long-action.ts';

/** Lets an operation make a file, and offers it to the device's other apps or says where to find it. */
export function useShareFile<Args extends unknown[]>(makeFile: Operation<Args, SharedFile>): LongAction<Args, void> {
  const { showMessage } = useFeedback();
  const making = useLongAction(makeFile);
  const sharing = useAction(async (...args: Args) => {
    const file = await making.run(...args);
    if (file && (await shareFile(file)) === 'saved') showMessage(`${file.name} disimpan di folder Download`);
  });
  return { ...making, ...sharing };
}
