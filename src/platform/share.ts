/** A document that leaves the app as plain text. */
export interface SharedText {
  subject: string;
  text: string;
}

/** Offers a text to the device's other apps, which needs a tap. Where the device can't do that, it copies the text. */
export type ShareText = (shared: SharedText) => Promise<'offered' | 'copied'>;

/** A document that leaves the app as a file. */
export interface SharedFile {
  subject: string;
  name: `${string}.${SharedFileKind}`;
  content: FileContent;
}

/** A file in pieces: a long one never has to lie in memory twice only to be put together. */
export type FileContent = readonly Uint8Array<ArrayBuffer>[];

export type SharedFileKind = 'csv' | 'pdf' | 'xlsx' | 'zip';

/**
 * Offers a file to the device's other apps. Some kinds of files may not go there, and a tap counts only for seconds:
 * the file is saved among the user's downloads then.
 */
export type ShareFile = (shared: SharedFile) => Promise<'shared' | 'dismissed' | 'saved'>;
