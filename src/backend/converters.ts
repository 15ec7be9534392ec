import { randomInt } from 'node:crypto';

/** Splits a certificate id into a filter for the certificate store: "CRYPTOPRO_MY_ab12", or "MY_ab12" without the provider. */
export function convertCertIdToFilterParams(certId: string) {
  const [hash = '', category = '', provider = 'CRYPTOPRO'] = certId.split('_').reverse();
  return { provider: [provider], category: [category], hash: hash.toLowerCase() };
}

/** Serial number of a certificate made here: positive, at most 18 digits. */
export const randomSerial = (): bigint => BigInt(randomInt(1, 1e9)) * 1_000_000_000n + BigInt(randomInt(1e9));

export const convertAllEndOfLinesToCrlf = (text: string): string => text.replace(/\r?\n/g, '\r\n');

/** Whether `data` is a hash value with its algorithm instead of a document. */
export const instanceOfIHashData = (data: unknown): boolean =>
  typeof data === 'object' && data !== null && 'alg_id' in data;
