const [CR, LF] = [13, 10];

/**
 * The bytes with every line ended by CR LF, as letters travel and are signed; servers store them so, and others would come
 * back with another size. `before` is the byte that stands before them.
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

/** The same for a file that is read piece by piece. */
export async function* crlfPieces(pieces: AsyncIterable<Uint8Array>): AsyncGenerator<Uint8Array> {
  let last = 0;
  for await (const piece of pieces) {
    yield withCrlf(piece, last);
    last = piece.at(-1) ?? last;
  }
}
