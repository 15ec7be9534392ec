/** A new random identifier in the text form of RFC 4122, version 4. */
export const uuidv4 = (): string => globalThis.crypto.randomUUID();
