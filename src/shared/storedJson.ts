const UNSTORED = ['reason', 'isUnanswered', 'issuers'];

/** JSON text for the store. Why a certificate is not valid is found out anew each time, so it is left out. */
export const storedJson = (value: unknown): string =>
  JSON.stringify(value, (key, part: unknown) => (UNSTORED.includes(key) ? undefined : part));
