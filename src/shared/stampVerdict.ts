import type { TSPProps } from '../types/signatures';

/** A time stamp tells a time only when its service is to be trusted, too: anybody can make one that verifies. */
export const stampVerdict = ({ StampIsValid, TSACertIsValid, reason, TSACertificate }: TSPProps) => ({
  isValid: StampIsValid && TSACertIsValid,
  reason: reason ?? TSACertificate?.reason,
});
