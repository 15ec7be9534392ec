import { existsSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import type { ShellOptions } from '../platform/shell/types';
import { APP_DIR } from '../src/constants/paths';

/** The program as the desktop knows it. */
export const shellOptions = (dataFolder: string): ShellOptions => ({
  appName: 'Кворвекс ГОСТ',
  appId: 'quorvex',
  dataFolder,
  icon: join(APP_DIR, 'resources', 'public', 'logo256.png'),
  pageFolder: join(APP_DIR, 'dist', 'pages'),
  // Loaded with the store: a picture is asked for only by a page that stands.
  findResource: async (request) => (await import('./findResource')).findResource(request),
  ...testSettings(),
});

/** Tests drive the very same windows; what they choose in a dialog stands in the home folder. See test/flows. */
function testSettings(): Pick<ShellOptions, 'testing'> {
  if (process.env.QUORVEX_TEST !== '1') return {};
  const file = join(homedir(), 'dialog.json');
  const answerDialog = (): string[] | undefined =>
    existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as string[]) : undefined;
  return { testing: { answerDialog } };
}
