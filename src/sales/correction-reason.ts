/** Whoever takes a sale back, whole or in part, must say why. */
export const isReasonGiven = (reason: string): boolean => reason.trim().length >= 3;
