/**
 * Postgres can't look into JSON in which a text holds the character 0 or half an emoji. `JSON.stringify` writes nothing else
 * so.
 */
export const readableJson = (json: string): string =>
  json.replace(/\\(u0000|ud[89a-f]..|.)/g, (escaped, code) => (code.length > 1 ? '\ufffd' : escaped));
