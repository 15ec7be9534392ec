import { SECTION } from '../constants/sections';
import { report } from './report';

/** What else runs in this process goes on after a failure that nobody has waited for: it is journalled. */
export function logUnhandledErrors(): void {
  process.on('unhandledRejection', (error) => {
    console.error(error);
    const about = { title: 'Непредвиденная ошибка', service: SECTION.program };
    report(error, { functionName: 'unhandledRejection', ...about });
  });
  // The terminal that the program was started from may be closed.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
}
