import { isUtf8 } from 'node:buffer';
import { Transform, type TransformCallback } from 'node:stream';
import { Charsets } from '../../text/Charsets';

/** What a page says of itself, in its first lines. */
const IN_PAGE = /<meta\b[^>]{0,200}?\bcharset\s*=\s*["']?([\w-]+)/i;
const FIRST_LINES = 4000;

/**
 * Gives a text in UTF-8 whose charset its letter does not name. The text has to tell by itself: what stands around it may be in
 * another one. `more` helps where the text is short.
 */
export class UnlabelledText extends Transform {
  private readonly pieces: Buffer[] = [];

  constructor(
    private readonly isPage: boolean,
    private readonly more: Iterable<Buffer>,
  ) {
    super();
  }

  override _transform(piece: Buffer, _: BufferEncoding, done: TransformCallback): void {
    this.pieces.push(piece);
    done();
  }

  override _flush(done: TransformCallback): void {
    const bytes = Buffer.concat(this.pieces);
    if (isUtf8(bytes)) return done(null, bytes);
    const named = this.isPage ? IN_PAGE.exec(bytes.toString('latin1', 0, FIRST_LINES))?.[1] : undefined;
    done(null, Buffer.from(new Charsets(() => [bytes, ...this.more]).decode(bytes, named)));
  }
}
