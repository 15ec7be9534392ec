/** Removes the angle brackets and white space from a Message-ID. */
export function bareMessageId(text: string): string {
  const [, id] = /<([^<>]*)>/.exec(text) ?? [];
  return (id ?? text).replace(/\s+/g, '');
}

/** Reads the Message-ID from the header of a letter; empty if there is none. */
export function messageIdOf(header: Uint8Array): string {
  const text = Buffer.from(header.buffer, header.byteOffset, header.byteLength).toString('latin1');
  const [, value = ''] = /^message-id[ \t]*:([^\r\n]*(?:\r?\n[ \t][^\r\n]*)*)/im.exec(text) ?? [];
  return bareMessageId(value);
}
