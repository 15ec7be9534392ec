import { existsSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { ShellOptions } from '../platform/shell/types';
import { APP_DIR } from '../src/constants/paths';

export const APP_IDENTITY = {
  appName: 'Кворвекс ГОСТ',
  icon: join(APP_DIR, 'resources', 'public', 'logo256.png'),
};

export const shellOptions = (dataFolder: string): ShellOptions => ({
  ...APP_IDENTITY,
  appId: 'quorvex',
  dataFolder,
  pageFolder: join(APP_DIR, 'dist', 'pages'),
  // Imported on demand, because the import loads the database module, which would delay the first window.
  findResource: async (request) => (await import('./files/findResource')).findResource(request),
  ...testSettings(),
});

/**
 * Settings for the tests in test/flows. File dialogs return the paths that are listed in "dialog.json" in the home folder, and
 * the tests may choose another browser.
 */
function testSettings(): Pick<ShellOptions, 'testing'> {
  if (process.env.QUORVEX_TEST !== '1') return {};
  const file = join(homedir(), 'dialog.json');
  const answerDialog = (): string[] | undefined =>
    existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as string[]) : undefined;
  const browser = process.env.QUORVEX_TEST_BROWSER;
  return { testing: { answerDialog, ...(browser && { browsers: [browser] }) } };
}
