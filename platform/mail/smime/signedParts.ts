import { piecesOf, type SourceRange } from '../mime/LetterSource';

/** A boundary line, including the line end before it. */
interface Delimiter {
  readonly start: number;
  readonly end: number;
  /** Whether this is the closing boundary, after which no part follows. */
  readonly isLast: boolean;
}

/** Enough for a boundary (RFC 2046: 70 characters at most) and trailing blanks. */
const MAX_LINE = 200;

export async function* delimitersIn(body: SourceRange, boundary: string): AsyncGenerator<Delimiter> {
  const mark = Buffer.from(`\n--${boundary}`, 'latin1');
  // `mark` begins with a line end, but the first boundary may be the first line of the body. So a line end is put before it.
  let data = Buffer.from('\n');
  let origin = body.start - 1;
  let from = 0;
  const pieces = piecesOf(body);
  for (let isLast = false; !isLast;) {
    const { value, done = false } = await pieces.next();
    isLast = done;
    if (value) data = Buffer.concat([data, value]);
    const whole = isLast ? data.length : Math.max(0, data.length - MAX_LINE);
    for (let at: number; (at = data.indexOf(mark, from)) >= 0 && at < whole; from = at + 1) {
      const behind = data.toString('latin1', at + mark.length, at + MAX_LINE);
      // Skip longer boundaries that only begin with this one.
      const end = /^(?:--)?[ \t]*(?:\r?\n|$)/.exec(behind);
      if (!end) continue;
      const start = data[at - 1] === 0x0d ? at - 1 : at;
      yield {
        start: origin + start,
        end: origin + at + mark.length + end[0].length,
        isLast: end[0].startsWith('--'),
      };
    }
    const passed = Math.max(0, whole - 2);
    data = data.subarray(passed);
    origin += passed;
    from = Math.max(0, from - passed);
  }
}

/** Returns the two parts of a `multipart/signed` byte for byte: the signed content and the signature. */
export async function signedParts(
  body: SourceRange,
  boundary: string,
): Promise<{ readonly signed: SourceRange; readonly signature: SourceRange } | undefined> {
  const found: Delimiter[] = [];
  for await (const delimiter of delimitersIn(body, boundary)) if (found.push(delimiter) === 3) break;
  const [first, second, last] = found;
  if (!first || !second) return undefined;
  return {
    signed: { ...body, start: first.end, end: second.start },
    signature: { ...body, start: second.end, end: last?.start ?? body.end },
  };
}
