import type { ShareText } from '../share.ts';

export const shareText: ShareText = async ({ subject, text }) => {
  if (!navigator.share) {
    await navigator.clipboard.writeText(text);
    return 'copied';
  }
  try {
    await navigator.share({ title: subject, text });
  } catch (error) {
    // The user looked at the other apps and chose none.
    if ((error as Error).name !== 'AbortError') throw error;
  }
  return 'offered';
};
