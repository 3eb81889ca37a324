import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { getMimeType } from 'hono/utils/mime';

/** The files of a built app, as paths on its server. */
export const builtFiles = (folder: string): string[] =>
  readdirSync(folder, { recursive: true, withFileTypes: true })
    .filter((file) => file.isFile())
    .map((file) => join(file.parentPath, file.name).slice(folder.length));

/** The kind of content of each file, by its path. */
export const withTypes = (paths: readonly string[]): Record<string, string> =>
  Object.fromEntries(paths.map((path) => [path, getMimeType(path) ?? 'application/octet-stream']));
