import { failure } from '../failure';
import { logger } from '../journal';
import { sentCopies } from '../mail/sending/keepCopy';
import { openStores } from '../openStores';
import { outliveStrayFailures } from '../strayFailures';
import { mailerJobs } from './periodicJobs';
import { endWithMainProcess, setupApiProcessingForMailer } from '../channel/workerMessages';

outliveStrayFailures();
openStores('worker');
const jobs = mailerJobs();
for (const job of jobs) setupApiProcessingForMailer(job);
endWithMainProcess(async () => {
  await Promise.all(jobs.map((job) => job.Shutdown()));
  await sentCopies();
});
logger.info(failure({ title: 'Процесс рассылок запущен', service: 'Кворвекс ГОСТ', operation: 'Запуск' }));
