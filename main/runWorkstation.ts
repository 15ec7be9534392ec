import { existsSync, readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { startShell, type DesktopShell, type Instance, type Start } from '../platform/shell';
import { APP_DIR, PATH_TO_APP_DATA_DIR } from '../src/constants/paths';
import { offerFreshDatabase } from './offerFreshDatabase';
import { openPreloader } from './windows/openPreloader';

/** Starts everything in the instance that holds the data folder. */
export async function runWorkstation(instance: Instance, start: Start): Promise<void> {
  const shell = startShell({
    appName: 'Кворвекс ГОСТ',
    appId: 'quorvex',
    dataFolder: PATH_TO_APP_DATA_DIR,
    icon: join(APP_DIR, 'resources', 'public', 'logo256.png'),
    pageFolder: join(APP_DIR, 'dist', 'pages'),
    // Loaded with the store: a picture is asked for only by a page that stands.
    findResource: async (request) => (await import('./findResource')).findResource(request),
    ...testSettings(),
  });
  const preloader = shell.then(openPreloader);
  // What went wrong with the shell is told below, where it is waited for.
  preloader.catch(() => {});
  const { openDataFolder } = await import('../src/backend/dataFolder');
  for (;;) {
    try {
      await openDataFolder();
      break;
    } catch (error) {
      if (!(await offerFreshDatabase(await shell, error))) return endWithout(await shell, instance);
    }
  }
  // Only now: these modules open the store when they are loaded.
  const { startApplication } = await import('./startApplication');
  await startApplication({ shell: await shell, instance, start, preloader: await preloader });
}

async function endWithout(shell: DesktopShell, instance: Instance): Promise<void> {
  await shell.quit();
  await instance.release();
  process.exit(1);
}

/** Tests drive the very same windows; what they choose in a dialog stands in the home folder. See test/flows. */
function testSettings() {
  if (process.env.QUORVEX_TEST !== '1') return {};
  const file = join(homedir(), 'dialog.json');
  const answerDialog = (): string[] | undefined =>
    existsSync(file) ? (JSON.parse(readFileSync(file, 'utf8')) as string[]) : undefined;
  return { testing: { answerDialog } };
}
