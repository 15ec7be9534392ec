import { isCspAvailable } from './crypto/provider';
import { areStoresOpen, certStore } from './singletons';

const ROOTS = { type: ['CERTIFICATE'], category: ['ROOT'] };

/** Returns the root certificates that the user trusts, in PEM format. They are also accepted for TLS servers. */
export const trustedRoots = (): string[] =>
  isCspAvailable && areStoresOpen ? certStore.find(ROOTS).map((item) => certStore.certInfoToPem(item)) : [];
