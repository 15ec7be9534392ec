// npm start [-- files and switches]: installs and builds what is missing, then opens the workstation.
import { spawn } from 'node:child_process';
import { join } from 'node:path';
import { setUp } from './setup.mjs';

setUp('window');
const { buildIfOlder, dist } = await import('./build.mjs');
await buildIfOlder();
const child = spawn(process.execPath, [join(dist, 'main.js'), ...process.argv.slice(2)], {
  stdio: 'inherit',
});
child.on('exit', (code) => process.exit(code ?? 1));
for (const signal of ['SIGINT', 'SIGTERM']) process.on(signal, () => child.kill(signal));
