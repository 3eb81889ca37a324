/**
 * Why a device doesn't tell where it is. Denied can be asked for again; denied forever must be changed in its settings.
 */
export type GpsProblem = 'denied' | 'deniedForever' | 'serviceOff' | 'timeout' | 'failed';

interface GpsPosition {
  /** In degrees. */
  latitude: number;
  longitude: number;
  accuracyM: number;
}

/**
 * Finds out where the device is now, as exactly as it can. Where that needs the user's leave it asks, and waits for the
 * answer however long it takes. Failures are answers, not exceptions.
 */
export type LocateDevice = (timeoutSeconds: number) => Promise<GpsPosition | GpsProblem>;
