import type { MailStream } from '../connection/openZodeStream';

const LINE_END = '\r\n';
/** RFC 1939 allows 512 bytes. Without a limit, a line that never ends would fill the memory. */
const MAX_LINE = 1 << 16;

const lost = (code: string): Error => Object.assign(new Error('connection lost'), { code });

/** Reads the responses of a POP3 server: single lines, and texts of several lines. */
export class PopReader {
  private readonly pieces: AsyncIterator<Buffer>;
  private rest = Buffer.alloc(0);
  private isLate = false;

  constructor(stream: MailStream) {
    stream.on('error', () => {});
    stream.on('timeout', () => {
      this.isLate = true;
      stream.destroy();
    });
    this.pieces = (stream.iterator({ destroyOnReturn: false }) as AsyncIterable<Buffer>)[
      Symbol.asyncIterator
    ]();
  }

  private async more(): Promise<Buffer> {
    try {
      const { value, done } = await this.pieces.next();
      if (!done) return value;
    } catch (error) {
      throw this.isLate ? lost('ETIMEDOUT') : error;
    }
    throw lost(this.isLate ? 'ETIMEDOUT' : 'ECONNRESET');
  }

  async line(): Promise<string> {
    let end: number;
    while ((end = this.rest.indexOf('\n')) < 0) {
      if (this.rest.length > MAX_LINE) throw lost('EPROTO');
      this.rest = Buffer.concat([this.rest, await this.more()]);
    }
    const line = this.rest.toString('utf8', 0, end).trimEnd();
    this.rest = this.rest.subarray(end + 1);
    return line;
  }

  /** Yields a text up to the line with a single dot. Removes the extra dot from lines that begin with one (RFC 1939, 3). */
  async *text(): AsyncGenerator<Buffer> {
    // Dots are searched for after a line end, but the text may begin with one. So a line end is put before it.
    let data = Buffer.concat([Buffer.from(LINE_END), this.rest]);
    let given = LINE_END.length;
    for (let at = 0; ;) {
      const dot = data.indexOf(`${LINE_END}.`, at) + LINE_END.length;
      const isFound = dot >= LINE_END.length;
      if (isFound && data.length >= dot + 3) {
        if (dot > given) yield data.subarray(given, dot);
        at = given = dot + 1;
        if (data.toString('latin1', given, given + 2) !== LINE_END) continue;
        this.rest = data.subarray(given + 2);
        return;
      }
      // A line end may be split between two chunks, so the last bytes are kept for the next round.
      const kept = isFound ? dot - LINE_END.length : Math.max(0, data.length - LINE_END.length);
      if (kept > given) yield data.subarray(given, kept);
      given = Math.max(0, given - kept);
      at = 0;
      data = Buffer.concat([data.subarray(kept), await this.more()]);
    }
  }

  /** Releases the stream for the switch to TLS. Throws if the server has already sent more: an attacker could have added it. */
  async release(): Promise<void> {
    await this.pieces.return?.();
    if (this.rest.length > 0) throw lost('EPROTO');
  }
}
