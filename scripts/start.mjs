// npm start [-- files and switches]: installs and builds what is missing, then opens the workstation.
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { setUp } from './setup.mjs';

setUp('window');
const { buildIfOlder, dist } = await import('./build.mjs');
buildIfOlder();
await import(pathToFileURL(join(dist, 'main.js')).href);
