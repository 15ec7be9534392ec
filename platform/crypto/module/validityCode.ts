import type { ChainFault, ChainResult } from '../trust/chain';

/** The error codes of Windows (HRESULT) for these faults. */
const CODES: Readonly<Record<ChainFault, number>> = {
  notYetValid: 0x800b0101,
  expired: 0x800b0101,
  badSignature: 0x80096004,
  issuerNotFound: 0x800b010a,
  untrustedRoot: 0x800b0109,
  notAuthority: 0x800b0103,
  pathTooLong: 0x800b0104,
  badUsage: 0x800b0110,
  nameNotAllowed: 0x800b0114,
  unknownCriticalExtension: 0x800b0105,
  revoked: 0x80092010,
  revocationUnknown: 0x80092012,
};

/** Returns 0 for a valid chain, else its error code as a signed 32-bit number. */
export const validityCode = (result: ChainResult): number =>
  result.state === 'valid' ? 0 : CODES[result.reason] | 0;

/** The result of a check if the signature is wrong or was made for other data. */
export const BAD_SIGNATURE = CODES.badSignature | 0;
