// npm start [-- files and switches]: installs and builds what is missing, then opens the workstation. Called by start.cjs.
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { setUp } from './setup.mjs';

setUp('window');
const { buildIfOlder, dist } = await import('./build.mjs');
buildIfOlder();
// npm changes to the project's folder, but the arguments are relative to the user's folder.
if (process.env.INIT_CWD) process.chdir(process.env.INIT_CWD);
await import(pathToFileURL(join(dist, 'main.js')).href);
