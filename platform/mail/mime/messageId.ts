/** The Message-ID without its brackets, as letters are known by it; empty when the letter has none. */
export function bareMessageId(text: string): string {
  const [, id] = /<([^<>]*)>/.exec(text) ?? [];
  return (id ?? text).replace(/\s+/g, '');
}

/** The same from the header of a letter. */
export function messageIdOf(header: Uint8Array): string {
  const text = Buffer.from(header.buffer, header.byteOffset, header.byteLength).toString('latin1');
  const [, value = ''] = /^message-id[ \t]*:([^\r\n]*(?:\r?\n[ \t][^\r\n]*)*)/im.exec(text) ?? [];
  return bareMessageId(value);
}
