/*
 * Finds an installed browser by trying the candidates of the platform in order and returning the
 * first file that exists. If none does, it throws a `ShellError`.
 */
import { existsSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { ShellError } from '../ShellError';

/** Programs on PATH or full paths, in order of preference. On Debian, `chromium` is only a script that starts the first one. */
const LINUX = [
  '/usr/lib/chromium/chromium',
  'chromium',
  'chromium-browser',
  'google-chrome-stable',
  'google-chrome',
  'microsoft-edge-stable',
];

/**
 * The folders form the outer loop, so Edge in the first folder comes before Chrome in the second.
 */
const WINDOWS = ['PROGRAMFILES', 'PROGRAMFILES(X86)', 'LOCALAPPDATA'].flatMap((variable) =>
  [
    'Google\\Chrome\\Application\\chrome.exe',
    'Microsoft\\Edge\\Application\\msedge.exe',
    'Chromium\\Application\\chrome.exe',
  ].map((program) => join(process.env[variable] ?? 'C:\\Program Files', program)),
);

const MAC = ['Google Chrome', 'Microsoft Edge', 'Chromium'].map(
  (name) => `/Applications/${name}.app/Contents/MacOS/${name}`,
);

const CANDIDATES: Partial<Record<NodeJS.Platform, readonly string[]>> = { win32: WINDOWS, darwin: MAC };

export function findBrowser(candidates = CANDIDATES[process.platform] ?? LINUX): string {
  const folders = (process.env.PATH ?? '').split(delimiter);
  for (const name of candidates) {
    // A name with a slash or backslash is taken as a full path; `chromium` with PATH
    // `/usr/bin:/bin` gives `/usr/bin/chromium`, then `/bin/chromium`.
    const places = name.includes('/') || name.includes('\\') ? [name] : folders.map((dir) => join(dir, name));
    const found = places.find((place) => existsSync(place));
    if (found) return found;
  }
  throw new ShellError('missing', 'no browser found: install Chromium, Chrome or Edge');
}
