/** Written by the build: what the app finds by itself, and the villages, for which it asks the server. */
export const regionFile = 'packages/kovani_mobile_ui/assets/regions/regions-id.json';
export const villageFile = 'dist/villages-id.json';

/** The villages of each district, under the district's id. */
export type VillageFile = Record<string, [code: string, name: string][]>;
