/** Opens an address outside the app; false when nothing on the device takes it. */
export type OpenLink = (address: string) => Promise<boolean>;
