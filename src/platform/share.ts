/** A document that leaves the app as plain text. */
export interface SharedText {
  subject: string;
  text: string;
}

/** Offers a text to the device's other apps, which needs a tap. Where the device can't do that, it copies the text. */
export type ShareText = (shared: SharedText) => Promise<'offered' | 'copied'>;

/** A document that leaves the app as a file. */
export interface SharedFile<Content extends AnyContent = FileContent> {
  subject: string;
  name: `${string}.${SharedFileKind}`;
  content: Content;
}

/** A file in pieces: a long one never has to lie in memory twice only to be put together. */
export type FileContent = readonly Uint8Array<ArrayBuffer>[];

/** A file of this device is handed on without reading it. */
export type AnyContent = FileContent | readonly Blob[];

export type SharedFileKind = 'csv' | 'pdf' | 'sqlite' | 'xlsx' | 'zip';

/**
 * Offers a file to the device's other apps. Some kinds of files may not go there, and a tap counts only for seconds:
 * the file is saved among the user's downloads then.
 */
export type ShareFile = (shared: SharedFile<AnyContent>) => Promise<'shared' | 'dismissed' | 'saved'>;
