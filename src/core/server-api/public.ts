/** GET /api/geo/v1/areas/<id or code>/subareas and /api/geo/v1/countries, without a token. */
export interface RegionsAnswer {
  items: KnownRegion[];
}

/** Indonesia's places and all countries have codes; cities and regions abroad only have ids. */
export interface KnownRegion {
  id: string | null;
  code: string;
  name: string;
}

/** GET /api/geo/v1/search?q=<beginning of a name>&country=<code>, without a token: places outside Indonesia. */
export interface FoundRegionsAnswer {
  items: (KnownRegion & {
    level: 'REGION' | 'CITY';
    label: string;
    timezone: string | null;
    /** The one around a city. */
    region: KnownRegion | null;
  })[];
}

/** GET /api/store/track/v1/config, without a token. */
export interface TrackingConfigAnswer {
  /** Where customers follow their orders; null when this server has no public address. */
  publicBaseUrl: string | null;
}
