import { randomInt } from 'node:crypto';

/** Finds a certificate in the store by its id: "CRYPTOPRO_MY_ab12", or "MY_ab12" as the window keeps it. */
export function convertCertIdToFilterParams(certId: string) {
  const [hash = '', category = '', provider = 'CRYPTOPRO'] = certId.split('_').reverse();
  return { provider: [provider], category: [category], hash: hash.toLowerCase() };
}

/** Serial number of a certificate made here: positive, at most 18 digits. */
export const randomSerial = (): bigint => BigInt(randomInt(1, 1e9)) * 1_000_000_000n + BigInt(randomInt(1e9));

export const convertAllEndOfLinesToCrlf = (text: string): string => text.replace(/\r?\n/g, '\r\n');

/** True for a hash value that is given with its algorithm in place of content. */
export const instanceOfIHashData = (data: unknown): boolean =>
  typeof data === 'object' && data !== null && 'alg_id' in data;
