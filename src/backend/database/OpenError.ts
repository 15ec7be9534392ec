import { messageOf } from '../failure';

/** The database cannot be used. Nothing in the file is lost: it stands as its last finished change left it. */
export class OpenError extends Error {
  override readonly name = 'OpenError';

  constructor(
    readonly file: string,
    cause: unknown,
  ) {
    super(`Database is not opened! (${file})\n${messageOf(cause)}`, { cause });
  }
}
