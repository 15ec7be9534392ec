import type { Client, MessageParser } from 'ldapts';

/** Number of bytes that always suffice to read the tag and length of an LDAP message. No message is shorter. */
const HEAD = 6;

/**
 * Passes a message to the client's parser only when all its bytes have arrived. For each packet, the parser copies everything
 * received so far: a message of 5 MB would take 9 s.
 */
export function bufferLdapMessages(client: Client): void {
  const { messageParser } = client as unknown as { readonly messageParser: MessageParser };
  const read = messageParser.read.bind(messageParser);
  let pieces: Buffer[] = [];
  let missing = 0;
  // After each message, the parser itself calls this method with the rest of the packet, which is buffered in the same way.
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

/**
 * Returns the length of the first message, or `HEAD` if more bytes are needed to know it. Returns 0 for invalid data, so that the
 * client's parser reports the error.
 */
function lengthOf(bytes: Buffer): number {
  if (bytes.length < HEAD) return HEAD;
  const first = bytes.readUInt8(1);
  if (first < 0x80) return 2 + first;
  const count = first & 0x7f;
  return count > 0 && count <= HEAD - 2 ? 2 + count + bytes.readUIntBE(2, count) : 0;
}
