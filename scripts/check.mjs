// npm run check: checks types, lint and format. npm run fix: also corrects lint and format.
import { spawnSync } from 'node:child_process';
import { join } from 'node:path';
import { setUp } from './setup.mjs';

setUp();
const fix = process.argv.includes('--fix');
const root = join(import.meta.dirname, '..');
/** The results are cached, so that the next check only looks at what has changed. */
const typesOf = (project) => [
  'typescript/bin/tsc',
  ['-p', `${project}.json`, '--incremental', '--tsBuildInfoFile', `node_modules/.cache/${project}`],
];
const steps = [
  typesOf('tsconfig'),
  // Code of the page must compile without Node's types.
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
