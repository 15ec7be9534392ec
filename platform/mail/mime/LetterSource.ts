/** A letter's bytes, or the file that holds them: letters can be larger than the memory should be. */
export type LetterSource = { readonly content: Uint8Array } | { readonly file: string };

/** Larger letters go through files. */
export const MAX_IN_MEMORY = 1 << 20;
