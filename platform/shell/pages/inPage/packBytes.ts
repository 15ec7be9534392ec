// Both functions run in the page and in the Node.js process.

/** Replaces bytes, which JSON cannot carry, by `{ $bytes: TEXT }`. Copies only objects that contain bytes. */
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

/** Reverses `packBytes`. Changes the value in place, because it comes fresh from `JSON.parse`. */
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
