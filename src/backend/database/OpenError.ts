import { messageOf } from '../failure';

/** The database cannot be opened or upgraded. The file keeps everything up to its last complete transaction. */
export class OpenError extends Error {
  override readonly name = 'OpenError';

  constructor(
    readonly file: string,
    cause: unknown,
  ) {
    super(`Database is not opened! (${file})\n${messageOf(cause)}`, { cause });
  }
}
