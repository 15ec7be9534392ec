import { statSync } from 'node:fs';

/** How the disk counts the file that the main process has open: its workers and their threads inherit it. */
const VARIABLE = 'OPENED_DATABASE';

const lookAt = (file: string): string => `${statSync(file, { throwIfNoEntry: false })?.ino} ${file}`;

export function noteOpened(file: string): void {
  process.env[VARIABLE] = lookAt(file);
}

/** To be called before the main process opens the file, which may have been exchanged since an earlier start or try. */
export function forgetOpened(): void {
  delete process.env[VARIABLE];
}

/** Whether somebody has brought back another file in its place since. */
export function isExchanged(file: string): boolean {
  const opened = process.env[VARIABLE];
  return opened !== undefined && opened.endsWith(` ${file}`) && opened !== lookAt(file);
}

/** The log beside the file is that of the open one: whoever opened another one now would write that into it, which ruins it. */
export function expectOpened(file: string): void {
  if (isExchanged(file))
    throw new Error('Файл базы данных заменён, пока программа работала: закройте её и запустите снова');
}
