import { isCspAvailable } from './crypto/provider';
import { areStoresOpen, certStore } from './singletons';

const ROOTS = { type: ['CERTIFICATE'], category: ['ROOT'] };

/** The certificates (PEM) that the user has put among the roots: servers may be known by them. */
export const trustedRoots = (): string[] =>
  isCspAvailable && areStoresOpen ? certStore.find(ROOTS).map((item) => certStore.certInfoToPem(item)) : [];
