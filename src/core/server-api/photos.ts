/**
 * PUT, GET and DELETE /api/v1/workshop/photos/<id>, /api/v1/photos/laundry/<id>, /api/v1/photos/payment/<id> and, for the
 * receipts of expenses, /api/v1/storefront/assets/<id>: a JPEG or PNG of at most 8 MB. Refused with PHOTO_NOT_FOUND,
 * PHOTO_QUOTA_FULL, PHOTO_ID_INVALID, FILE_REQUIRED, FILE_TOO_LARGE and FILE_TYPE_INVALID.
 */
export interface PhotoAnswer {
  uploadedAt: string;
}

/** POST /api/v1/workshop/photos/missing, and so for each kind: which of at most 1000 photos the server has lost. */
export interface MissingPhotosRequest {
  ids: string[];
}

export interface MissingPhotosAnswer {
  ids: string[];
}

/** GET /api/v1/workshop/photos/usage: the room that all photos of the store take. */
export interface PhotoUsageAnswer {
  photos: number;
  usedBytes: number;
  quotaBytes: number;
  /** Little room is left. */
  warn: boolean;
}
