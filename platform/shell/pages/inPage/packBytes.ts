// Both functions run in this process, too: what one end packs, the other unpacks.

/** Puts `{ $bytes: TEXT }` in place of bytes, which JSON cannot carry. Copies only what holds some. */
export function packBytes(value: unknown, toText: (bytes: Uint8Array) => string): unknown {
  if (typeof value !== 'object' || value === null) return value;
  if (value instanceof ArrayBuffer) return { $bytes: toText(new Uint8Array(value)) };
  if (ArrayBuffer.isView(value)) {
    return { $bytes: toText(new Uint8Array(value.buffer, value.byteOffset, value.byteLength)) };
  }
  if ('toJSON' in value) return value;
  let copy: Record<string, unknown> | undefined;
  for (const [key, item] of Object.entries(value)) {
    const packed = packBytes(item, toText);
    if (packed === item) continue;
    copy ??= (Array.isArray(value) ? [...(value as unknown[])] : { ...value }) as Record<string, unknown>;
    copy[key] = packed;
  }
  return copy ?? value;
}

/** Turns what `packBytes` made back, in place: the value is fresh from JSON. */
export function unpackBytes(value: unknown, fromText: (text: string) => Uint8Array): unknown {
  if (typeof value !== 'object' || value === null) return value;
  const record = value as Record<string, unknown>;
  const keys = Object.keys(record);
  if (keys.length === 1 && typeof record.$bytes === 'string') return fromText(record.$bytes);
  for (const key of keys) {
    const item = record[key];
    if (typeof item === 'object' && item !== null) record[key] = unpackBytes(item, fromText);
  }
  return value;
}
