/** All cryptography of the workstation. Each process must call `configureProvider` once before it uses the rest. */
export { BaseObject } from './module/baseObject';
export type { Callback } from './module/callbacks';
export * as cms from './module/cms';
export * as common from './module/common';
export { DataFormat, EncryptAlg, HashAlg } from './module/enums';
export { membersOf } from './module/membersOf';
export * as pki from './module/pki';
export * as pkistore from './module/pkiStore';
export { ServiceCircuitBreaker } from './module/ServiceCircuitBreaker';
export * as utils from './module/utils';
export * as values from './module/values';
export { configureProvider, type ProviderSettings } from './provider/provider';
export {
  forceRevocationRefresh,
  trackPendingRevocation,
  type OnlineChainResult,
} from './provider/chainCheck';
export { providerChangedAt, watchProvider } from './provider/watchProvider';
export type { SignerTrust } from './provider/signerTrust';
export { gravestFault, type ChainLink, type ChainPurpose, type ChainResult } from './trust/chain';
export { STAMP_REFUSALS } from './trust/refusalsInWords';
export { WrongPasswordError } from './files/errors';
export { withAbortSignal, stopWriting } from './threads/cancellation';
