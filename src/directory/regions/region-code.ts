/** From the province down to the village. */
export const regionLevels = ['region', 'city', 'area', 'subarea'] as const;
export type RegionLevel = (typeof regionLevels)[number];

/** Indonesia's official codes: each begins with the code of the place around it. */
export const regionCodePatterns: Readonly<Record<RegionLevel, RegExp>> = {
  region: /^\d{2}$/,
  city: /^\d{2}\.\d{2}$/,
  area: /^\d{2}\.\d{2}\.\d{2}$/,
  subarea: /^\d{2}\.\d{2}\.\d{2}\.\d{4}$/,
};

export const isRegionCode = (text: string): boolean =>
  Object.values(regionCodePatterns).some((pattern) => pattern.test(text));

/** How the region server knows places all over the world. */
export const isRegionId = (text: string): boolean => /^[0-9a-f]{24}$/.test(text);

const centralProvinces = ['51', '52', '53', '63', '64', '65', '71', '72', '73', '74', '75', '76'];

/** Which of Indonesia's three time zones holds at a place. */
export function timezoneForRegionCode(code: string): string | null {
  if (!isRegionCode(code)) return null;
  const province = code.slice(0, 2);
  if (province >= '81') return 'Asia/Jayapura';
  return centralProvinces.includes(province) ? 'Asia/Makassar' : 'Asia/Jakarta';
}

/**
 * The id of an Indonesian place. The official list has none, so everybody derives it from the code: "32.73.01" is
 * 000000000000000000327301.
 */
export const regionIdOf = (code: string): string => code.replaceAll('.', '').padStart(24, '0');
