/** The crypto module's long operations as promises; a failure is an `ErrorMsg` that names the file or certificate. */
export * from './chains';
export * from './encryption';
export * from './signedData';
