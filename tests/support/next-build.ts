import { cpSync, mkdtempSync, readdirSync, readFileSync, renameSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';

/** The built app as its next version would be: other files by name, another service worker, and a new title. */
export function makeNextBuild(): string {
  const folder = mkdtempSync(join(tmpdir(), 'kovani-build-'));
  cpSync('dist/app', folder, { recursive: true, filter: (path) => !path.endsWith('.br') });
  const assets = readdirSync(join(folder, 'assets'));
  const nextNameOf = (name: string) => name.replace(/-[\w-]{8}\./, '-next.');
  for (const name of assets) renameSync(join(folder, 'assets', name), join(folder, 'assets', nextNameOf(name)));
  const texts = readdirSync(folder, { recursive: true, encoding: 'utf8' }).filter((name) =>
    /\.(js|json|html)$/.test(name),
  );
  for (const name of texts) {
    const path = join(folder, name);
    const text = assets.reduce(
      (changed, asset) => changed.replaceAll(asset, nextNameOf(asset)),
      readFileSync(path, 'utf8'),
    );
    writeFileSync(path, text.replace('<title>', '<title>Next '));
  }
  writeFileSync(join(folder, 'sw.js'), `${readFileSync(join(folder, 'sw.js'), 'utf8')}\n// next`);
  return folder;
}
