import { failure } from '../failure';
import { logger } from '../journal';
import { openStores } from '../openStores';
import { outliveStrayFailures } from '../strayFailures';
import { mailerJobs } from './periodicJobs';
import { endWithMainProcess, setupApiProcessingForMailer } from './workerMessages';

outliveStrayFailures();
openStores('worker');
const jobs = mailerJobs();
for (const job of jobs) setupApiProcessingForMailer(job);
endWithMainProcess(() => Promise.all(jobs.map((job) => job.Shutdown())));
logger.info(failure({ title: 'Процесс рассылок запущен', service: 'Кворвекс ГОСТ', operation: 'Запуск' }));
