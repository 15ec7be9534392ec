// npm start [-- files and switches]: installs and builds what is missing, then opens the workstation. Begins in start.cjs.
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { setUp } from './setup.mjs';

setUp('window');
const { buildIfOlder, dist } = await import('./build.mjs');
buildIfOlder();
// npm goes to the project's folder; the files that follow are named as seen from the user's.
if (process.env.INIT_CWD) process.chdir(process.env.INIT_CWD);
await import(pathToFileURL(join(dist, 'main.js')).href);
