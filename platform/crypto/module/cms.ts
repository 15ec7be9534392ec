export { CadesType, SignedDataContentType, StampType } from './enums';
export { SignedData, type SignedContent } from './signedData';
export { Signer, SignerCollection } from './signer';
export { CadesParams, TimestampParams } from './signParams';
