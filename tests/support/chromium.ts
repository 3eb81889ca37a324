import { execFileSync } from 'node:child_process';
import { accessSync, constants } from 'node:fs';
import { delimiter, join } from 'node:path';

const names = ['chromium', 'chromium-browser', 'google-chrome', 'google-chrome-stable', 'chrome'];

/** The browser for the journeys: CHROMIUM names it, else the first on PATH. */
export function findChromium(): string {
  const found = process.env.CHROMIUM ?? onPath();
  if (!found) throw new Error('Chromium is missing. Install it, or name it: CHROMIUM=/path/to/chromium npm test');
  return found;
}

/** Runs once, before the first journey starts: Debian gets a Chromium when it has none. */
export default function installChromium(): void {
  if (process.env.CHROMIUM ?? onPath()) return;
  if (process.platform !== 'linux' || process.getuid?.() !== 0) return;
  const apt = (...args: string[]) =>
    execFileSync('apt-get', ['-q', ...args], {
      stdio: 'inherit',
      env: { ...process.env, DEBIAN_FRONTEND: 'noninteractive' },
    });
  apt('update');
  apt('install', '-y', '--no-install-recommends', 'chromium');
}

function onPath(): string | undefined {
  const candidates = (process.env.PATH ?? '')
    .split(delimiter)
    .flatMap((folder) => names.map((name) => join(folder, name)));
  return candidates.find((path) => {
    try {
      accessSync(path, constants.X_OK);
      return true;
    } catch {
      return false;
    }
  });
}
