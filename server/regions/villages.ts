import { readFile } from 'node:fs/promises';
import type { RegionsAnswer } from '../../src/core/server-api/public.ts';
import { regionIdOf } from '../../src/directory/regions/region-code.ts';
import { type VillageFile, villageFile } from './region-files.ts';

let reading: Promise<Map<string, VillageFile[string]>> | undefined;

const readVillages = async () =>
  new Map(Object.entries<VillageFile[string]>(JSON.parse(await readFile(villageFile, 'utf8'))));

/** The district is named by its id or its code. */
export async function listVillages(district: string): Promise<RegionsAnswer> {
  reading ??= readVillages();
  const found = (await reading).get(regionIdOf(district)) ?? [];
  return { items: found.map(([code, name]) => ({ id: regionIdOf(code), code, name })) };
}
