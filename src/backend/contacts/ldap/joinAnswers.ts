import type { Client, MessageParser } from 'ldapts';

/** Tag and length of an answer; no answer is shorter. */
const HEAD = 6;

/**
 * Lets the client read an answer once all its pieces are there. By itself it joins them again for each piece: 5 MB in small
 * packets would take 9 s.
 */
export function joinAnswers(client: Client): void {
  const { messageParser } = client as unknown as { readonly messageParser: MessageParser };
  const read = messageParser.read.bind(messageParser);
  let pieces: Buffer[] = [];
  let missing = 0;
  // The client also calls this with what follows an answer.
  messageParser.read = (data, asked) => {
    pieces.push(data);
    missing -= data.length;
    if (missing > 0) return;
    const answer = Buffer.concat(pieces);
    missing = lengthOf(answer) - answer.length;
    pieces = missing > 0 ? [answer] : [];
    if (missing <= 0) read(answer, asked);
  };
}

/** The length of the first answer, or what it takes to know it. Whatever is no answer is left to the client. */
function lengthOf(bytes: Buffer): number {
  if (bytes.length < HEAD) return HEAD;
  const first = bytes.readUInt8(1);
  if (first < 0x80) return 2 + first;
  const count = first & 0x7f;
  return count > 0 && count <= HEAD - 2 ? 2 + count + bytes.readUIntBE(2, count) : 0;
}
