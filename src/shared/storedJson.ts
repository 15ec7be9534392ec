const UNSTORED = ['reason', 'isRevoked', 'isUnanswered', 'issuers', 'checkedFiles', 'contentDigest'];

/** JSON text for the store. What a certificate or a signature is worth is found out anew each time, so the reasons are left out. */
export const storedJson = (value: unknown): string =>
  JSON.stringify(value, (key, part: unknown) => (UNSTORED.includes(key) ? undefined : part));
