import { isUtf8 } from 'node:buffer';
import { Transform, type TransformCallback } from 'node:stream';
import { Charsets } from '../../text/Charsets';

/** The charset that an HTML page declares in its first lines. */
const DECLARED_CHARSET = /<meta\b[^>]{0,200}?\bcharset\s*=\s*["']?([\w-]+)/i;
const FIRST_LINES = 4000;

/**
 * Converts text without a reliable charset label to UTF-8. The charset is guessed from the text itself, because other parts of
 * the letter may have another one. `more` is additional sample text for short texts.
 */
export class CharsetDetectingStream extends Transform {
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
    const named = this.isPage
      ? DECLARED_CHARSET.exec(bytes.toString('latin1', 0, FIRST_LINES))?.[1]
      : undefined;
    done(null, Buffer.from(new Charsets(() => [bytes, ...this.more]).decode(bytes, named)));
  }
}
