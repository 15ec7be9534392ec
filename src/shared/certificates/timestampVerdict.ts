import type { TSPProps } from '../../types/signatures';

/** A time stamp tells a time only when its service is to be trusted, too: anybody can make one that verifies. */
export const timestampVerdict = ({ StampIsValid, TSACertIsValid, reason, TSACertificate }: TSPProps) => ({
  isValid: StampIsValid && TSACertIsValid,
  /** Nothing speaks against the service, but nobody can tell whether its certificate was revoked. */
  isUnproven: StampIsValid && !TSACertIsValid && TSACertificate?.isUnproven === true,
  reason: reason ?? TSACertificate?.reason,
});
