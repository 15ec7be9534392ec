// npm run check: types, lint and format. npm run fix: the same with everything mended that a tool can mend.
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { setUp } from './setup.mjs';

setUp();
const fix = process.argv.includes('--fix');
const root = join(import.meta.dirname, '..');
/** What it found out is kept: the next check looks only at what has changed since. */
const typesOf = (project) => [
  'typescript/bin/tsc',
  ['-p', `${project}.json`, '--incremental', '--tsBuildInfoFile', `node_modules/.cache/${project}`],
];
const steps = [
  typesOf('tsconfig'),
  // The page has none of Node's own names.
  typesOf('tsconfig.page'),
  ['eslint/bin/eslint.js', ['.', '--max-warnings=0', ...(fix ? ['--fix'] : [])]],
  ['prettier/bin/prettier.cjs', ['.', '--log-level=warn', fix ? '--write' : '--check']],
];
let failed = false;
for (const [tool, args] of steps) {
  const done = spawnSync(process.execPath, [join(root, 'node_modules', tool), ...args], {
    cwd: root,
    stdio: 'inherit',
  });
  failed ||= done.status !== 0;
}
process.exit(failed ? 1 : 0);
