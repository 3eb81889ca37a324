const names = new Intl.DisplayNames('id', { type: 'region' });

/** What a country is called here: "SG" is Singapura. */
export const countryName = (code: string): string => (/^[A-Z]{2}$/.test(code) && names.of(code)) || code;
