import type { Client } from 'ldapts';
import {
  type BerValue,
  childrenOf,
  expectTag,
  readBer,
  readWhole,
  Tag,
} from '../../../../platform/crypto/asn1/ber';

/** RFC 4511: an entry that was found, and a place where to search on. */
const ENTRY = 0x64;
const REFERENCE = 0x73;

/** A person with pictures takes some megabytes. */
const MAX_ANSWER = 1 << 26;
const LONGEST_HEAD = 6;
/** As many members as the largest groups have: each takes a hundred times the room of an empty text. */
const MAX_VALUES = 500_000;

/** In the failure of whoever waits for an answer when it is not sound. */
export const UNSOUND = 'The answer cannot be read';

/** Its types do not tell of these. */
interface Inner {
  readonly messageParser: { read(answers: Buffer, asked: unknown): void };
  readonly socket?: { destroy(error: Error): void };
}

/**
 * Gives the client whole answers only, in which each value lies within the one around it. It believes what they say of their
 * lengths: one that lies would fill the memory, and end the process.
 */
export function takeSoundAnswers(client: Client): void {
  const inner = client as unknown as Inner;
  const { messageParser } = inner;
  const read = messageParser.read.bind(messageParser);
  let pieces: Buffer[] = [];
  let missing = 0;
  messageParser.read = (data, asked) => {
    pieces.push(data);
    missing -= data.length;
    // Joined anew for each piece, a long answer would take the square of its length.
    if (missing > 0) return;
    let rest = Buffer.concat(pieces);
    try {
      let length;
      for (; (length = lengthOf(rest)) <= rest.length; rest = rest.subarray(length)) {
        const answer = rest.subarray(0, length);
        expectSound(answer);
        read(answer, asked);
      }
      pieces = [rest];
      missing = length === Infinity ? 0 : length - rest.length;
    } catch (cause) {
      pieces = [];
      missing = 0;
      inner.socket?.destroy(new Error(UNSOUND, { cause }));
    }
  };
}

/** Of the answer that comes first; endless as long as it does not say. */
function lengthOf(bytes: Buffer): number {
  if (bytes.length < LONGEST_HEAD) return Infinity;
  const [, first = 0] = bytes;
  const count = first < 0x80 ? 0 : first & 0x7f;
  if (count > LONGEST_HEAD - 2) throw new Error('An answer without a length');
  const length = 2 + count + (count ? bytes.readUIntBE(2, count) : first);
  if (length > MAX_ANSWER) throw new Error('An answer longer than any real one');
  return length;
}

const all = (value: BerValue | undefined, tag: number): BerValue[] =>
  childrenOf(expectTag(value, tag), MAX_VALUES);

const expectTexts = (values: readonly BerValue[]): void =>
  values.forEach((value) => void expectTag(value, Tag.octetString));

function expectSound(answer: Buffer): void {
  const [, operation, controls] = childrenOf(readWhole(answer, Tag.sequence));
  for (const control of controls ? childrenOf(controls) : [])
    expectTexts(all(control, Tag.sequence).slice(0, 1));
  const parts = childrenOf(operation ?? readBer(answer));
  if (operation?.tag === REFERENCE) expectTexts(parts);
  if (operation?.tag !== ENTRY) return;
  expectTexts(parts.slice(0, 1));
  for (const attribute of all(parts[1], Tag.sequence)) {
    const [name, values] = all(attribute, Tag.sequence);
    expectTexts([name!, ...all(values, Tag.set)]);
  }
}
