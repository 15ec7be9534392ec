import { mkdirSync } from 'node:fs';
import { claimInstance } from '../platform/shell';
import { OSTREL_DIR, PATH_TO_APP_DATA_DIR } from '../src/constants/paths';
import { WAY_TO_SEE } from './wayToSee';

/**
 * The main process. Nothing is opened before the data folder is ours: a second start hands its command line
 * over and ends.
 */
async function main(): Promise<void> {
  const start = { args: process.argv.slice(2), folder: process.cwd() };
  for (const folder of [OSTREL_DIR, PATH_TO_APP_DATA_DIR]) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
  }
  const claim = await claimInstance(PATH_TO_APP_DATA_DIR, start);
  switch (claim.state) {
    case 'first': {
      const { runWorkstation } = await import('./runWorkstation');
      return runWorkstation(claim.instance, start);
    }
    case 'handedOver':
      console.log(
        claim.isUnseen
          ? `Программа уже запущена, но без окна: экран не найден. ${WAY_TO_SEE}`
          : 'Программа уже запущена: её окно открыто',
      );
      return process.exit(0);
    case 'unanswered':
      throw new Error('Она уже работает, но не отвечает. Завершите её и запустите снова.');
    case 'elsewhere':
      throw new Error(
        `Она уже работает на компьютере ${claim.computer}. Завершите её там и запустите снова.`,
      );
  }
}

await main().catch(async (error: unknown) => {
  const { showObstacle } = await import('./showObstacle');
  await showObstacle(error);
  process.exit(1);
});
