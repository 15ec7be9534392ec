/** A file by its path, or bytes at hand. */
export type Place = string | Uint8Array;

export type Encoding = 'DER' | 'PEM';

/**
 * What a signature covers. Plain records, so that they travel between threads; `enclosed` is content that
 * stands inside a signature file and is read there only when it is needed.
 */
export type Content =
  | { readonly kind: 'file'; readonly path: string }
  | { readonly kind: 'bytes'; readonly bytes: Uint8Array }
  | { readonly kind: 'digest'; readonly algorithm: string; readonly value: Uint8Array }
  | { readonly kind: 'enclosed'; readonly in: Place; readonly at: number };
