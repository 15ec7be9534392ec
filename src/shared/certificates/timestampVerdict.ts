import type { TSPProps } from '../../types/signatures';

/** A time stamp proves a time only if its service is trusted too: anyone can create one with a valid signature. */
export const timestampVerdict = ({ StampIsValid, TSACertIsValid, reason, TSACertificate }: TSPProps) => ({
  isValid: StampIsValid && TSACertIsValid,
  /** True if the only doubt is whether the certificate of the service is revoked. */
  isUnproven: StampIsValid && !TSACertIsValid && TSACertificate?.isUnproven === true,
  reason: reason ?? TSACertificate?.reason,
});
