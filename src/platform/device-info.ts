/** What the platform tells of the device; any of it may be missing. */
export interface PlatformInfo {
  androidId?: string;
  model?: string;
  release?: string;
  sdk?: string;
  abi?: string;
}
