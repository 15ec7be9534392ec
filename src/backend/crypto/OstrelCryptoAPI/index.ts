/** Long operations of the crypto module as promises. They reject with an `ErrorMsg` that names the file or certificate. */
export * from './chains';
export * from './encryption';
export * from './signedData';
