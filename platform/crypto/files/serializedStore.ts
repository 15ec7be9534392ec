export interface SerializedStore {
  /** DER of each certificate and revocation list. */
  readonly certificates: readonly Uint8Array[];
  readonly revocationLists: readonly Uint8Array[];
}

export function readSerializedStore(_bytes: Uint8Array): SerializedStore {
  throw new Error('not written yet');
}
