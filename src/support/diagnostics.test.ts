/*
 * Checks that the shape drops whatever it doesn't name or can't accept, and that the text shown to
 * the user has the same content as the snapshot.
 */
import * as v from 'valibot';
import { expect, test } from 'vitest';
import { openWorkshop } from '../testing/test-store.ts';
import { buildHealthSnapshot, diagnosticsText } from './diagnostics.ts';
import { diagnosticsShape } from './diagnostics-shape.ts';

const error = { hash: 'a1', count: 2 };

// An emoji counts as one character: 79 of them and xyz make 82, and the cut to 80 leaves the x.
test.each([
  [{ model: '  ', platform: 'Android', locale: 'id_ID', customer: 'Budi' }, { locale: 'id_ID' }],
  [{ model: `${'🙂'.repeat(79)}xyz`, dbSizeBytes: 1.5 }, { model: `${'🙂'.repeat(79)}x` }],
  [{ sync: { outboxCount: -1, phone: '0812' } }, {}],
  [{ sync: { enabled: true, outboxCount: -1 }, errors: 'x' }, { sync: { enabled: true } }],
  [{ errors: [{ ...error, stack: 'at pay' }, { message: 'no hash' }] }, { errors: [error] }],
  [{ errors: Array(11).fill(error) }, { errors: Array(10).fill(error) }],
])('of %o only what is harmless leaves the device', (said, left) => {
  // The trip through JSON removes keys whose value is undefined, which the expected objects don't
  // have.
  expect(JSON.parse(JSON.stringify(v.parse(diagnosticsShape, said)))).toEqual(left);
});

test('the user reads what is sent along', () => {
  const { services } = openWorkshop();
  services.errorLog.recordError(new Error('no paper'), null, 'printer');
  const text = diagnosticsText(buildHealthSnapshot(services, { lastScreen: 'help', locale: 'id-ID' }));
  // The s flag lets .* run across lines, so other fields may stand between appVersion and
  // lastScreen.
  expect(text).toMatch(
    /^app: com\.kovani\.workshop\nappVersion: .*\nlastScreen: help\nsync: \{\n {2}"enabled": false/s,
  );
  expect(text).toContain('"message": "no paper"');
});
