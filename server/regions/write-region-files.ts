import { mkdirSync, renameSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { getDistricts, getProvinces, getRegencies, getVillages } from 'idn-area-data';
import { foldForSearch } from '../../src/directory/regions/fold-text.ts';
import { regionIdOf } from '../../src/directory/regions/region-code.ts';
import type { RegionFile, RegionRow } from '../../src/directory/regions/region-dataset.ts';
import { regionFile, type VillageFile, villageFile } from './region-files.ts';

export async function writeRegionFiles(): Promise<void> {
  const places = await Promise.all([getProvinces(), getRegencies(), getDistricts()]);
  const [regions, cities, areas] = places.map((list) => list.filter(isNamed).map(regionRow)) as [
    RegionRow[],
    RegionRow[],
    RegionRow[],
  ];
  const country = { id: regionIdOf(''), code: 'ID', name: 'Indonesia' };
  const file: RegionFile = { format: 1, country, datasetVersion: 'idn-area-data 4.0.1', regions, cities, areas };
  writeJson(regionFile, file);

  const villages: VillageFile = {};
  for (const { code, name, district_code: district } of (await getVillages()).filter(isNamed)) {
    const id = regionIdOf(district);
    villages[id] ??= [];
    villages[id].push([code, name]);
  }
  writeJson(villageFile, villages);
}

/** The lists end with an empty line. */
const isNamed = ({ name }: { name?: string }): boolean => Boolean(name);

function regionRow({ code, name }: { code: string; name: string }): RegionRow {
  // People look for "bandung", whatever the law calls it.
  const short = name.replace(/^(Kabupaten|Kota|Daerah Khusus Ibukota|Daerah Istimewa)( Administrasi)? /, '');
  return short === name ? [regionIdOf(code), code, name] : [regionIdOf(code), code, name, null, [foldForSearch(short)]];
}

/** Whoever reads the file meanwhile gets the old one whole. */
function writeJson(path: string, content: object): void {
  mkdirSync(dirname(path), { recursive: true });
  const written = `${path}.${process.pid}`;
  writeFileSync(written, JSON.stringify(content));
  renameSync(written, path);
}
