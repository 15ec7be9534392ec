import type { TSPProps } from '../../types/signatures';

/** A time stamp proves a time only if its service is trusted too: anyone can create one with a valid signature. */
export const timestampVerdict = ({ StampIsValid, TSACertIsValid, reason, TSACertificate }: TSPProps) => ({
  isValid: StampIsValid && TSACertIsValid,
  /** True if only the revocation status of the service's certificate is unknown. */
  isUnproven: StampIsValid && !TSACertIsValid && TSACertificate?.isUnproven === true,
  reason: reason ?? TSACertificate?.reason,
});
