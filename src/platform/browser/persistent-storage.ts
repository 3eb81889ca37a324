/**
 * Asks the browser never to clear the store's data by itself. It agrees when the app is installed or used often, so the
 * question is put again at every start.
 */
export const keepStorage = async (): Promise<boolean> => (await navigator.storage?.persist?.()) ?? false;
