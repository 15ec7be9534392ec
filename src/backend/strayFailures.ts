import { asErrorMsg } from './failure';
import { logger } from './journal';

/** What else runs in this process goes on after a failure that nobody has waited for: it is journalled. */
export function outliveStrayFailures(): void {
  process.on('unhandledRejection', (error) => {
    console.error(error);
    const title = 'Непредвиденная ошибка';
    logger.error(asErrorMsg(error, 'unhandledRejection', { title, service: 'Кворвекс ГОСТ' }));
  });
  // The terminal that the program was started from may be closed.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
}
