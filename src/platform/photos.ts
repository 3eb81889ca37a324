/** Where a photo came from, as stored with it. */
export type PhotoSource = 'CAMERA' | 'GALLERY';

export interface PickedPhoto {
  /** A JPEG file. */
  bytes: Uint8Array;
  source: PhotoSource;
}

export interface PhotoRequest {
  source: PhotoSource;
  /** Larger photos are made smaller, in pixels. */
  longestSide: number;
  /** From 0 to 1. */
  quality: number;
  /** Hears that a photo was chosen: a cheap phone takes seconds to read it. */
  onChosen?: () => void;
}

/** Lets the user take or choose one photo, which needs a tap; null when the user did neither. */
export type TakePhoto = (request: PhotoRequest) => Promise<Uint8Array | null>;
