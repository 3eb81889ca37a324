/*
 * Hands texts and files to the browser's share dialog, with a fallback where that can't be used: a
 * text goes to the clipboard, a file is downloaded through a link. The result tells the caller
 * which way was taken.
 */
import type { SharedFileKind, ShareFile, ShareText } from '../share.ts';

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
  // Also the answer after AbortError, so it doesn't prove that the text was sent.
  return 'offered';
};

const fileTypes: Readonly<Record<SharedFileKind, string>> = {
  csv: 'text/csv',
  pdf: 'application/pdf',
  sqlite: 'application/vnd.sqlite3',
  xlsx: 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet',
  zip: 'application/zip',
};

export const shareFile: ShareFile = async ({ subject, name, content }) => {
  // For uang-laci.csv the last dot is at 9, which leaves csv as the key into fileTypes.
  const kind = name.slice(name.lastIndexOf('.') + 1) as SharedFileKind;
  const file = new File([...content], name, { type: fileTypes[kind] });
  const shared = { title: subject, files: [file] };
  if (navigator.canShare?.(shared)) {
    try {
      await navigator.share(shared);
      return 'shared';
    } catch (error) {
      const { name: reason } = error as Error;
      if (reason === 'AbortError') return 'dismissed';
      // The browser refused the dialog, for instance because the tap lies too far back, so the
      // file is saved instead.
      if (reason !== 'NotAllowedError') throw error;
    }
  }
  saveFile(file);
  return 'saved';
};

function saveFile(file: File): void {
  const link = document.createElement('a');
  link.href = URL.createObjectURL(file);
  link.download = file.name;
  link.click();
  // The browser reads the file after the click, and a long one for a while.
  setTimeout(() => URL.revokeObjectURL(link.href), 60_000);
}
