import type { ReadRegionFile } from '../region-file.ts';

/** The build writes it. The browser keeps it from the first time on, so that it is there without a connection too. */
const address = new URL('../../../packages/kovani_mobile_ui/assets/regions/regions-id.json', import.meta.url);

export const readRegionFile: ReadRegionFile = async () => {
  const answer = await fetch(address);
  if (!answer.ok) throw new Error(`The region file can't be read: ${answer.status}`);
  return answer.text();
};
