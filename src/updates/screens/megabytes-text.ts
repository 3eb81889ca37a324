const megabyte = 1024 ** 2;

/** "5,0 MB" or "15 MB" */
export const megabytesText = (bytes: number): string =>
  `${(bytes / megabyte).toFixed(bytes < 10 * megabyte ? 1 : 0).replace('.', ',')} MB`;
