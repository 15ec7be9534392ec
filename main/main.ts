import { mkdirSync } from 'node:fs';
import { restoreOwnership } from '../platform/files/restoreOwnership';
import { makeFilesWritable } from '../platform/files/makeWritable';
import { claimInstance } from '../platform/shell';
import { OSTREL_DIR, PATH_TO_APP_DATA_DIR } from '../src/constants/paths';
import { NO_DISPLAY_HINT } from './startup/noDisplayHint';

const start = { args: process.argv.slice(2), folder: process.cwd(), at: performance.timeOrigin };

/**
 * Starts the program, or passes the command line to the one that already uses the data folder. No data may be opened before
 * `claimInstance`.
 */
async function main(): Promise<void> {
  // Registered first, because even a failed start as root creates files, which the user could not open later.
  process.on('exit', () => restoreOwnership(OSTREL_DIR));
  for (const folder of [OSTREL_DIR, PATH_TO_APP_DATA_DIR]) {
    mkdirSync(folder, { recursive: true, mode: 0o700 });
  }
  // `claimInstance` writes to this folder, which is read-only if it was copied from a disc.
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
          ? `Программа уже запущена, но без окна: экран не найден. ${NO_DISPLAY_HINT}`
          : 'Программа уже запущена: её окно открыто',
      );
      return process.exit(0);
    case 'unanswered':
      // Do not call `rejectLaunchCommands` here: the running program may still handle this start.
      await showError(new Error('Она уже работает, но не отвечает. Завершите её и запустите снова.'));
      return process.exit(1);
    case 'elsewhere':
      throw new Error(
        `Она уже работает на компьютере ${claim.computer}. Завершите её там и запустите снова.`,
      );
  }
}

async function showError(obstacle: unknown): Promise<void> {
  const { showStartupError } = await import('./startup/showStartupError');
  await showStartupError(obstacle);
}

await main().catch(async (error: unknown) => {
  await showError(error);
  const { rejectLaunchCommands } = await import('./launch/rejectLaunchCommands');
  await rejectLaunchCommands([start]);
  process.exit(1);
});
