// npm test [-- part of a file name]: installs and builds what is missing, then runs the tests.
import { spawnSync } from 'node:child_process';
import { setUp } from './setup.mjs';

setUp('window', 'test');
const { buildAll, root } = await import('./build.mjs');
await buildAll();
const vitest = ['node_modules/vitest/vitest.mjs', 'run', ...process.argv.slice(2)];
// The build sets this to "production", in which React components cannot be tested.
const env = { ...process.env, NODE_ENV: 'test' };
process.exit(spawnSync(process.execPath, vitest, { cwd: root, env, stdio: 'inherit' }).status ?? 1);
