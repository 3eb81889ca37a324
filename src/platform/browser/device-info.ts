import type { PlatformInfo } from '../../core/device.ts';

interface UserAgentData {
  getHighEntropyValues(
    hints: string[],
  ): Promise<{ model?: string; platform?: string; platformVersion?: string; architecture?: string }>;
}

/** What Chromium tells of the device; a browser that tells nothing gives an empty answer. */
export async function readPlatformInfo(): Promise<PlatformInfo> {
  const { userAgentData } = navigator as { userAgentData?: UserAgentData };
  if (!userAgentData) return {};
  const { model, platform, platformVersion, architecture } = await userAgentData.getHighEntropyValues([
    'model',
    'platformVersion',
    'architecture',
  ]);
  return {
    model: model || undefined,
    release: platform === 'Android' ? platformVersion : undefined,
    abi: architecture || undefined,
  };
}
