/*
 * Entry point of the process that runs mailings. Error logging is set up first and the stores are
 * opened before the `Mailer` is created.
 */
import { APP_WITH_MAIL } from '../../constants/build';
import { SECTION } from '../../constants/sections';
import { failure } from '../failure';
import { logger } from '../journal';
import { Mailer } from '../mail/mailings/Mailer';
import { waitForCopyUploads } from '../mail/sending/saveSentCopy';
import { openStores } from '../openStores';
import { logUnhandledErrors } from '../unhandledErrors';
import { endWithMainProcess, setupApiProcessingForMailer } from '../channel/workerMessages';

logUnhandledErrors();
openStores('worker');
const jobs = APP_WITH_MAIL ? [new Mailer(180_000, 20_000)] : [];
for (const job of jobs) setupApiProcessingForMailer(job);
endWithMainProcess(async () => {
  // Jobs end before the uploads are awaited, because an upload that a job starts while shutting
  // down could otherwise be missed.
  await Promise.all(jobs.map((job) => job.Shutdown()));
  await waitForCopyUploads();
});
if (APP_WITH_MAIL)
  logger.info(failure({ title: 'Процесс рассылок запущен', service: SECTION.program, operation: 'Запуск' }));
