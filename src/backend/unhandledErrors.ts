import { SECTION } from '../constants/sections';
import { report } from './report';

/** Logs unhandled rejections. Without a handler, they would end the process and everything else that runs in it. */
export function logUnhandledErrors(): void {
  process.on('unhandledRejection', (error) => {
    console.error(error);
    const about = { title: 'Непредвиденная ошибка', service: SECTION.program };
    report(error, { functionName: 'unhandledRejection', ...about });
  });
  // Writing to the console fails if the terminal that started the program was closed. Without a handler, this error would end the
  // process.
  for (const stream of [process.stdout, process.stderr]) stream.on('error', () => {});
}
