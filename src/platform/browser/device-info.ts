import type { PlatformInfo } from '../device-info.ts';

interface UserAgentData {
  getHighEntropyValues(
    hints: string[],
  ): Promise<{ model?: string; platform?: string; platformVersion?: string; architecture?: string }>;
}

/** What Chromium tells of the device. Where the browser keeps that to itself, the shop opens all the same. */
export async function readPlatformInfo(): Promise<PlatformInfo> {
  const { userAgentData } = navigator as { userAgentData?: UserAgentData };
  const hints = ['model', 'platformVersion', 'architecture'];
  const told = await userAgentData?.getHighEntropyValues(hints).catch(() => undefined);
  if (!told) return {};
  const { model, platform, platformVersion, architecture } = told;
  return {
    model: model || undefined,
    release: platform === 'Android' ? platformVersion : undefined,
    abi: architecture || undefined,
  };
}
