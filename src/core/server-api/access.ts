/**
 * This folder holds what devices and the store's server say to each other, as types that both sides build on.
 *
 * A device says who it is with its token ("authorization: Bearer …"), and the token says which store it belongs to. A
 * refusal is `{ code, message }`, its message written for the user. With TOKEN_EXPIRED the token has run out: ask for a
 * new one. With UNAUTHENTICATED the server doesn't know the device any more: a code from another one lets it in again.
 */

/**
 * POST /api/v1/access/store, without a token: opens a store on the server for the device whose owner turns sync on.
 * POST /api/v1/access/token, with a token that has run out: gives the device its next one. One that is still good comes
 * back as it is. The old one can be renewed until the new one is used: a lost answer does no harm, but keep the new
 * one before using it. After three months without a word the server doesn't know the device any more.
 */
export interface TokenAnswer {
  token: string;
}

/**
 * GET /api/v1/access/store/:id, without a token: whether the server still has a store that it once opened.
 * POST /api/v1/access/store/:id, without a token: opens one anew that it has lost, and answers the device's token. Refused
 * with STORE_EXISTS, so that a second device of the same shop comes to the store of the first.
 */
export interface KnownStoreAnswer {
  isKnown: boolean;
}

/**
 * POST /api/v1/access/join, without a token: lets a further device in. Refused with JOIN_CODE_WRONG, or with OTHER_BUSINESS:
 * then the code is still good.
 */
export interface JoinRequest {
  /** As the user typed or scanned it; small letters, blanks and dashes don't matter. */
  code: string;
  /** Whose data the device brings along. It may only get into a store of the same business. */
  businessId?: string | null;
}

export interface JoinAnswer extends TokenAnswer {
  /** The code is from the server's operator, and the device brings no data along: there an owner may get a new PIN. */
  mayRenewOwnerPin: boolean;
}

/** POST /api/v1/sync/join-codes: a code with which a further device can join this one's store. */
export interface JoinCodeRequest {
  /**
   * False: good for one device and ten minutes. True: for the day on which no device is left that could show a code. It
   * is kept on paper and stays good until the store asks for another such code.
   */
  lasting: boolean;
}

export interface JoinCodeAnswer {
  /** Groups of four, as a person reads them: "K7QM-4XPD". The QR code holds the same text. */
  code: string;
  /** Null for a lasting one. */
  goodUntil: string | null;
}
