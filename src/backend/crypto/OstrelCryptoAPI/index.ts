/**
 * Long operations of the crypto module as promises. They reject with an `ErrorMsg` that names the file or certificate, or with an
 * `Error` if the provider is missing.
 */
export * from './chains';
export * from './encryption';
export * from './signedData';
