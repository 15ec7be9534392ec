import { mkdirSync } from 'node:fs';
import { claimInstance } from '../platform/shell';
import { OSTREL_DIR, PATH_TO_APP_DATA_DIR } from '../src/constants/paths';

/**
 * The main process. Nothing is opened before the data folder is ours: a second start hands its command line
 * over and ends.
 */
const start = { args: process.argv.slice(2), folder: process.cwd() };
for (const folder of [OSTREL_DIR, PATH_TO_APP_DATA_DIR]) mkdirSync(folder, { recursive: true, mode: 0o700 });
const claim = await claimInstance(PATH_TO_APP_DATA_DIR, start);

switch (claim.state) {
  case 'first': {
    const { runWorkstation } = await import('./runWorkstation');
    await runWorkstation(claim.instance, start);
    break;
  }
  case 'handedOver':
    console.log('Программа уже запущена: её окно открыто');
    process.exit(0);
    break;
  case 'unanswered':
    console.error('Программа уже запущена, но не отвечает. Завершите её и запустите снова.');
    process.exit(1);
}
