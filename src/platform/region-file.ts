/** Reads the list of Indonesia's places that comes with the app, as JSON. */
export type ReadRegionFile = () => Promise<string>;
