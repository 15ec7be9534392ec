import { existsSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

/** The path of a built file: beside the bundled code in dist/, or in the dist/ of the source tree. */
export function builtFile(name: string): string {
  let folder = dirname(fileURLToPath(import.meta.url));
  for (;;) {
    for (const path of [join(folder, name), join(folder, 'dist', name)]) {
      if (existsSync(path)) return path;
    }
    const parent = dirname(folder);
    if (parent === folder) throw new Error(`${name} is missing: run node scripts/build.mjs`);
    folder = parent;
  }
}
