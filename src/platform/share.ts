/** A document that leaves the app as plain text. */
export interface SharedText {
  subject: string;
  text: string;
}

/** Offers a text to the device's other apps, which needs a tap. Where the device can't do that, it copies the text. */
export type ShareText = (shared: SharedText) => Promise<'offered' | 'copied'>;
