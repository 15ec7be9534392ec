import { APP_WITH_MAIL } from '../../constants/build';
import { SECTION } from '../../constants/sections';
import { failure } from '../failure';
import { logger } from '../journal';
import { scheduleSignerVerification } from '../mail/letters/reverifySigners';
import { waitForCopyUploads } from '../mail/sending/saveSentCopy';
import { openStores } from '../openStores';
import { dataBase } from '../singletons';
import { logUnhandledErrors } from '../unhandledErrors';
import { cancelServiceCommands } from '../webApi/runningCommands';
import { workerFunctions } from './functions';
import { breakOffBatches } from './functions/batches';
import { lettersDone } from './functions/sending';
import { backendJobs } from './periodicJobs';
import { setupApiProcessing } from './setupApiProcessing';
import { endWithMainProcess } from '../channel/workerMessages';

logUnhandledErrors();
openStores('worker');
setupApiProcessing(workerFunctions);
try {
  // Syncs skip accounts with repeated errors, and those being deleted. Include them again: the previous worker may have been
  // killed during a deletion.
  dataBase.clearAllMailAccountsErrorCount();
} catch (error) {
  console.error(error);
}
const jobs = backendJobs();
if (APP_WITH_MAIL) scheduleSignerVerification();
endWithMainProcess(async () => {
  // The main process cancels the commands of web services before it quits. Some are left only if it has crashed.
  await Promise.all([cancelServiceCommands(true), breakOffBatches(), ...jobs.map((job) => job.Shutdown())]);
  await lettersDone();
  await waitForCopyUploads();
});
logger.info(failure({ title: 'Фоновый процесс запущен', service: SECTION.program, operation: 'Запуск' }));
