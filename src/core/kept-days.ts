/** For how many days something is kept before it goes by itself. What users read of it takes the number from here. */
export const keptDays = {
  /** Any photo on a device: the server has it, or nobody looks at it any more. */
  photoOnDevice: 180,
  /** On the server, after the vehicle was fetched. */
  orderPhoto: 90,
  paymentProof: 90,
  /** With a report to the app's maker. */
  reportPhoto: 90,
  /** What devices told their maker of an error, after that has happened for the last time. */
  errorSummary: 30,
  /** On the server, so that no customer gets a message twice. */
  sentMessage: 7,
  /** What somebody typed and didn't save: long enough for a stock count over a free weekend. */
  draft: 7,
  /** When which part of a row was changed. Whoever goes back to a backup takes a younger one. */
  partChange: 90,
  /** Which records followed a merge of customers. */
  mergeFix: 90,
} as const;

/**
 * How many backups stay when another one is made, of every kind: one for an unusual moment takes no daily one's place. That
 * of a store that was left stays besides, and so do the last ones of what a restore has replaced.
 */
export const keptBackups = {
  usually: 14,
  beforeRestore: 30,
  beforeJoining: 30,
  beforeUpdate: 60,
  replacedStores: 3,
} as const;
