/*
 * Builds a small region dataset and gives it as JSON text, the form in which a reader would get it
 * from a file.
 */
import type { RegionFile, RegionRow } from '../directory/regions/region-dataset.ts';

/**
 * The id is the code without dots, filled up with zeros to 24 characters: `32.73` ends in `3273`
 * after twenty zeros.
 */
const place = (code: string, name: string, officialName: string | null = null, ...names: string[]): RegionRow => [
  code.replaceAll('.', '').padStart(24, '0'),
  code,
  name,
  officialName,
  names,
];

/**
 * `36.04.18` has neither its city nor its region here.
 */
const file: RegionFile = {
  format: 1,
  country: { id: '0', code: 'ID', name: 'Indonesia' },
  datasetVersion: 'test',
  regions: [place('31', 'Jakarta', 'Daerah Khusus Ibukota Jakarta'), place('32', 'Jawa Barat')],
  cities: [
    place('32.04', 'Kabupaten Bandung', null, 'bandung'),
    place('32.73', 'Kota Bandung', null, 'bandung'),
    place('32.17', 'Kabupaten Bandung Barat', null, 'bandungbarat'),
  ],
  areas: [
    place('32.73.26', 'Cibiru'),
    place('32.73.01', 'Bandung Kulon'),
    place('36.04.18', 'Bandung'),
    place('32.73.02', 'Jàti'),
  ],
};

/** A corner of the country, as the app's own region file says it. */
export const smallRegionFile = JSON.stringify(file);
