/** A refusal that the user understands: a code for the program and an Indonesian sentence for the person. */
export class AppError extends Error {
  constructor(
    readonly code: string,
    message: string,
    /** What a technician needs and a cashier doesn't, such as the steps of a failed print. */
    readonly details?: string,
    /** The name of the form field that is to blame, such as "price" or "units.2.factor"; forms mark it. */
    readonly field?: string,
  ) {
    super(message);
    this.name = 'AppError';
  }
}

export const invalidError = (message: string, field?: string): AppError =>
  new AppError('INVALID', message, undefined, field);
export const validationError = (message: string, field?: string): AppError =>
  new AppError('VALIDATION', message, undefined, field);
export const notFoundError = (what: string): AppError => new AppError('NOT_FOUND', `${what} tidak ditemukan`);

/** A file of the app didn't come. */
export const incompleteApp = (details: string): AppError =>
  new AppError(
    'APP_INCOMPLETE',
    'Sebagian aplikasi belum termuat. Periksa koneksi internet dan sisa penyimpanan HP, lalu coba lagi. Data toko tidak hilang.',
    details,
  );

/** Whether something was refused for one of these reasons. */
export const hasCode = (error: unknown, ...codes: readonly string[]): boolean =>
  error instanceof AppError && codes.includes(error.code);

/** Throws where an expression is wanted: `find(id) ?? fail(notFoundError('Produk'))`. */
export function fail(error: Error): never {
  throw error;
}

/** The text that a user sees for any failure. Some refusals begin with the name of their field, which says nothing to people. */
export function errorMessageText(error: unknown): string {
  if (error instanceof AppError) {
    const { message, field } = error;
    return field && message.startsWith(`${field}: `) ? message.slice(field.length + 2) : message;
  }
  // The browser wants a fresh tap before it shares or copies.
  if (error instanceof Error && error.name === 'NotAllowedError') return 'HP belum mengizinkannya. Tekan sekali lagi.';
  return `Terjadi kesalahan: ${errorText(error)}`;
}

export function errorText(error: unknown): string {
  return error instanceof Error ? error.message : String(error);
}
