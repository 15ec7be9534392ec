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
import { waitForLetters } from './functions/sending';
import { backendJobs } from './periodicJobs';
import { setupApiProcessing } from './setupApiProcessing';
import { endWithMainProcess } from '../channel/workerMessages';

logUnhandledErrors();
openStores('worker');
setupApiProcessing(workerFunctions);
try {
  // Syncs skip accounts with a high error count. `deleteMailAccount` sets a high one to keep syncs away. If the previous worker
  // was killed during a deletion, the account would get no new mail without this reset.
  dataBase.clearAllMailAccountsErrorCount();
} catch (error) {
  console.error(error);
}
const jobs = backendJobs();
if (APP_WITH_MAIL) scheduleSignerVerification();
endWithMainProcess(async () => {
  // Normally, the main process has already cancelled the commands of web services. If it has crashed, they must be cancelled
  // here.
  await Promise.all([cancelServiceCommands(true), breakOffBatches(), ...jobs.map((job) => job.Shutdown())]);
  await waitForLetters();
  await waitForCopyUploads();
});
logger.info(failure({ title: 'Фоновый процесс запущен', service: SECTION.program, operation: 'Запуск' }));
