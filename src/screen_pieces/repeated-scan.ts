export interface Scan {
  code: string;
  /** In milliseconds. */
  at: number;
}

const repeatWindow = 1500;

/** A code held before the camera is read many times but meant once. `accepted` is the last scan that counted. */
export const isRepeatedScan = (accepted: Scan | null, scan: Scan): boolean =>
  accepted !== null && scan.code === accepted.code && scan.at - accepted.at < repeatWindow;
