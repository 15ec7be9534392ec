// npm run bench [-- name ...]: runs every bench/NAME.bench.ts, or only the named ones. Each prints its own table.
import { spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { setUp } from './setup.mjs';

// Must finish before `buildAll`, which loads vite and assemblyscript from node_modules.
setUp('window', 'test');
const { buildAll, buildNodeEntries, dist, root } = await import('./build.mjs');
await buildAll();
const all = readdirSync(join(root, 'bench'))
  .filter((name) => name.endsWith('.bench.ts'))
  .map((name) => name.slice(0, -'.bench.ts'.length));
const wanted = process.argv.slice(2);
const unknown = wanted.filter((name) => !all.includes(name));
if (unknown.length > 0) {
  console.error(`Нет такого измерения: ${unknown.join(', ')}. Есть: ${all.join(', ')}`);
  process.exit(1);
}
const chosen = wanted.length > 0 ? wanted : all;
// The key becomes the file name: `bench-NAME` is written to dist/bench-NAME.js, the path started
// below.
await buildNodeEntries(Object.fromEntries(chosen.map((name) => [`bench-${name}`, `bench/${name}.bench.ts`])));
let failed = false;
for (const name of chosen) {
  console.log(`\n== ${name}`);
  // `spawnSync` blocks, so the measurements run one after another, each in a fresh process where
  // `--expose-gc` provides `gc()`.
  const done = spawnSync(process.execPath, ['--expose-gc', join(dist, `bench-${name}.js`)], {
    cwd: root,
    stdio: 'inherit',
  });
  // A process killed by a signal has the status null and counts as failed too. The remaining
  // measurements still run.
  failed ||= done.status !== 0;
}
process.exit(failed ? 1 : 0);
