/** Written by the build: what the app finds by itself, and that for which it asks the server. */
export const regionFile = 'packages/kovani_mobile_ui/assets/regions/regions-id.json';
export const villageFile = 'dist/villages-id.json';
export const placesAbroadFile = 'dist/places-abroad.json';

/** The villages of each district, under the district's id. */
export type VillageFile = Record<string, [code: string, name: string][]>;

/** The names of the cities: by country, region and time zone. What lies in no region has an empty one. */
export type PlacesAbroadFile = Record<string, Record<string, Record<string, string[]>>>;
