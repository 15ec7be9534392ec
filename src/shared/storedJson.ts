const UNSTORED = ['reason', 'isRevoked', 'isUnanswered', 'issuers', 'checkedFiles', 'contentDigest'];

/**
 * Returns the JSON text that the database stores. Leaves out details of signature and certificate checks, because the checks are
 * repeated later and may then have another result.
 */
export const storedJson = (value: unknown): string =>
  JSON.stringify(value, (key, part: unknown) => (UNSTORED.includes(key) ? undefined : part));
