import { existsSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { ShellOptions } from '../platform/shell/types';
import { APP_DIR } from '../src/constants/paths';

/** How the program is named on the screen. */
export const SIGN = {
  appName: 'Кворвекс ГОСТ',
  icon: join(APP_DIR, 'resources', 'public', 'logo256.png'),
};

/** The program as the desktop knows it. */
export const shellOptions = (dataFolder: string): ShellOptions => ({
  ...SIGN,
  appId: 'quorvex',
  dataFolder,
  pageFolder: join(APP_DIR, 'dist', 'pages'),
  // Loaded with the store: a picture is asked for only by a page that stands.
  findResource: async (request) => (await import('./files/findResource')).findResource(request),
  ...testSettings(),
});

/**
 * Tests drive the very same windows; what they choose in a dialog stands in the home folder. They may have a browser of
 * their own. See test/flows.
 */
function testSettings(): Pick<ShellOptions, 'testing'> {
  if (process.env.QUORVEX_TEST !== '1') return {};
  const file = join(homedir(), 'dialog.json');
  const answerDialog = (): string[] | undefined =>
    existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as string[]) : undefined;
  const browser = process.env.QUORVEX_TEST_BROWSER;
  return { testing: { answerDialog, ...(browser && { browsers: [browser] }) } };
}
