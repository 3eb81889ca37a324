import { cpSync, mkdtempSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { publish } from '../../build/publish.ts';
import { appIdentity } from '../../src/core/identity.ts';
import { versionCodeOf } from '../../src/updates/versions.ts';

export const nextVersion = '99.1.0';

/** The built app as a later version: another number, other files by name, and another service worker. */
export function makeNextBuild(): string {
  const folder = mkdtempSync(join(tmpdir(), 'kovani-build-'));
  cpSync('dist/app', folder, { recursive: true, filter: (path) => !path.endsWith('.br') });
  const { version } = appIdentity;
  const changes = [
    [`\`${version}\``, `\`${nextVersion}\``],
    [`"versionCode":${versionCodeOf(version)}`, `"versionCode":${versionCodeOf(nextVersion)}`],
  ];
  for (const name of readdirSync(join(folder, 'assets'))) {
    const nextName = name.replace(/-[\w-]{8}\./, '-next.');
    renameSync(join(folder, 'assets', name), join(folder, 'assets', nextName));
    changes.push([name, nextName]);
  }
  for (const name of readdirSync(folder, { recursive: true, encoding: 'utf8' })) {
    if (!/\.(js|json|html)$/.test(name)) continue;
    const text = readFileSync(join(folder, name), 'utf8');
    const changed = changes.reduce((result, [old, next]) => result.replaceAll(old as string, next as string), text);
    writeFileSync(join(folder, name), changed);
  }
  writeFileSync(join(folder, 'sw.js'), '// next', { flag: 'a' });
  return folder;
}

/** Offers it to the phones that have the app; one with a lower version than the minimum must take it. */
export async function publishNextBuild(
  folder: string,
  minVersion = '',
  notes = ['Kasir lebih cepat.'],
): Promise<string> {
  const updates = mkdtempSync(join(tmpdir(), 'kovani-updates-'));
  await publish(folder, updates, 'stable', nextVersion, { minVersion, notes });
  return updates;
}
