/**
 * Turns DER that arrives in chunks into PEM text. Full lines go to `put` at once; fewer than 48
 * leftover bytes wait in `rest` for the next `write` or for `end`, which must come last. As 48 is
 * a multiple of 3, a full line has 64 digits, a newline and no padding.
 */
const LINE_BYTES = 48;
const LINE_CHARS = 65;

const DIGITS = Buffer.from('ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/');
const NEW_LINE = 10;

/** Encodes DER as PEM with the label "CMS". `write` accepts chunks of any length. */
export class PemEncoder {
  private rest = new Uint8Array();
  private begun = false;

  constructor(private readonly put: (text: Uint8Array) => void) {}

  write(bytes: Uint8Array): void {
    if (!this.begun) this.put(Buffer.from('-----BEGIN CMS-----\n'));
    this.begun = true;
    let at = 0;
    // Completes the waiting line first. With 40 bytes waiting and a chunk of 100, `at` is 8,
    // `whole` is 56 and 44 bytes wait again.
    if (this.rest.length > 0) {
      at = Math.min(bytes.length, LINE_BYTES - this.rest.length);
      this.rest = Buffer.concat([this.rest, bytes.subarray(0, at)]);
      if (this.rest.length < LINE_BYTES) return;
      this.put(encodeLines(this.rest));
    }
    const whole = at + Math.floor((bytes.length - at) / LINE_BYTES) * LINE_BYTES;
    if (whole > at) this.put(encodeLines(bytes.subarray(at, whole)));
    this.rest = bytes.slice(whole);
  }

  end(): void {
    const last = this.rest.length > 0 ? `${Buffer.from(this.rest).toString('base64')}\n` : '';
    this.put(Buffer.from(`${last}-----END CMS-----\n`));
  }
}

/**
 * The length must be a multiple of 48: 96 bytes fill exactly 130 characters.
 */
function encodeLines(bytes: Uint8Array): Uint8Array {
  const text = new Uint8Array((bytes.length / LINE_BYTES) * LINE_CHARS);
  let to = 0;
  for (let at = 0; at < bytes.length;) {
    for (const lineEnd = at + LINE_BYTES; at < lineEnd; at += 3) {
      const group = (bytes[at]! << 16) | (bytes[at + 1]! << 8) | bytes[at + 2]!;
      text[to++] = DIGITS[group >> 18]!;
      text[to++] = DIGITS[(group >> 12) & 63]!;
      text[to++] = DIGITS[(group >> 6) & 63]!;
      text[to++] = DIGITS[group & 63]!;
    }
    text[to++] = NEW_LINE;
  }
  return text;
}
