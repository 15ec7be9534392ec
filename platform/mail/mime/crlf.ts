const [CR, LF] = [13, 10];

/**
 * Ends every line with CRLF, as in letters that are sent, signed or stored on a server. With other line ends, the letter would
 * have another size on the server, and the program would not recognise it there. `before` is the byte that precedes `bytes`.
 */
export function withCrlf(bytes: Uint8Array, before = 0): Uint8Array {
  const bare: number[] = [];
  for (let at = bytes.indexOf(LF); at >= 0; at = bytes.indexOf(LF, at + 1)) {
    if ((at ? bytes[at - 1] : before) !== CR) bare.push(at);
  }
  if (bare.length === 0) return bytes;
  const result = new Uint8Array(bytes.length + bare.length);
  let from = 0;
  bare.forEach((at, added) => {
    result.set(bytes.subarray(from, at), from + added);
    result[at + added] = CR;
    from = at;
  });
  result.set(bytes.subarray(from), from + bare.length);
  return result;
}

/** `withCrlf` for a stream. */
export async function* crlfPieces(pieces: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
  let last = 0;
  for await (const piece of pieces) {
    yield withCrlf(piece, last);
    last = piece.at(-1) ?? last;
  }
}
