import { messageOf } from '../failure';

/** The database cannot be used. Nothing in the file is lost: it stands as its last finished change left it. */
export class OpenError extends Error {
  override readonly name = 'OpenError';
  /** True when the file itself is broken or no database; then only a new one helps. */
  readonly isDamaged: boolean;

  constructor(
    readonly file: string,
    cause: unknown,
  ) {
    super(`Database is not opened! (${file})\n${messageOf(cause)}`, { cause });
    const { code } = cause as { code?: string };
    this.isDamaged = /^SQLITE_(CORRUPT|NOTADB)/.test(code ?? '');
  }
}
