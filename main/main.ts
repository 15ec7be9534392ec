import { mkdirSync } from 'node:fs';
import { restoreOwnership } from '../platform/files/restoreOwnership';
import { makeFilesWritable } from '../platform/files/makeWritable';
import { claimInstance } from '../platform/shell';
import { OSTREL_DIR, PATH_TO_APP_DATA_DIR } from '../src/constants/paths';
import { WAY_TO_SEE } from './startup/noDisplayHint';

const start = { args: process.argv.slice(2), folder: process.cwd(), at: performance.timeOrigin };

/**
 * The main process. Nothing is opened before the data folder is ours: a second start hands its command line
 * over and ends.
 */
async function main(): Promise<void> {
  // Also when nothing can be opened: its user could not even begin anew.
  process.on('exit', () => restoreOwnership(OSTREL_DIR));
  for (const folder of [OSTREL_DIR, PATH_TO_APP_DATA_DIR]) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
  }
  // The claim is written there.
  makeFilesWritable(PATH_TO_APP_DATA_DIR);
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
      // It may still take this start, and what a web service orders with it.
      await tell(new Error('Она уже работает, но не отвечает. Завершите её и запустите снова.'));
      return process.exit(1);
    case 'elsewhere':
      throw new Error(
        `Она уже работает на компьютере ${claim.computer}. Завершите её там и запустите снова.`,
      );
  }
}

async function tell(obstacle: unknown): Promise<void> {
  const { showStartupError } = await import('./startup/showStartupError');
  await showStartupError(obstacle);
}

await main().catch(async (error: unknown) => {
  await tell(error);
  const { rejectLaunchCommands } = await import('./launch/rejectLaunchCommands');
  await rejectLaunchCommands([start]);
  process.exit(1);
});
