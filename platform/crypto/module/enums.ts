/**
 * Defines the numeric constants that callers pass to the module or get back from it. The values
 * are written out, so members can be reordered without changing their meaning, but renumbering one
 * would break callers that use plain numbers.
 */
export enum DataFormat {
  DER = 0,
  PEM = 1,
}

export enum EncryptAlg {
  ZODE_28147 = 0,
  ZODE_R3412_2015_M = 1,
  ZODE_R3412_2015_K = 2,
  RC2 = 3,
  RC4 = 4,
  DES = 5,
  DES3 = 6,
  AES_128 = 7,
  AES_192 = 8,
  AES_256 = 9,
}

export enum HashAlg {
  ZODE3411_94 = 0,
  ZODE3411_2012_256 = 1,
  ZODE3411_2012_512 = 2,
}

export enum SignedDataContentType {
  url = 0,
  buffer = 1,
  hash = 2,
}

/** Bit flags. */
export enum StampType {
  stContent = 1,
  stSignature = 2,
  stEscStamp = 4,
  stArchive = 8,
}

/** Any other value means CAdES-BES. */
export enum CadesType {
  ctCadesXLT1 = 1,
  ctCadesT = 2,
  ctCadesA = 3,
}

/**
 * The values up to 6 are the response statuses of OCSP, which leaves 4 unused.
 */
export enum CPRespStatus {
  successful = 0,
  malformedRequest = 1,
  internalError = 2,
  tryLater = 3,
  sigRequired = 5,
  unauthorized = 6,
  badCRL = 8,
}

export enum CPCertStatus {
  Good = 0,
  Revoked = 1,
  Unknown = 2,
}

export enum CPCrlReason {
  CRLREASON_UNSPECIFIED = 0,
  CRLREASON_KEYCOMPROMISE = 1,
  CRLREASON_CACOMPROMISE = 2,
  CRLREASON_AFFILIATIONCHANGED = 3,
  CRLREASON_SUPERSEDED = 4,
  CRLREASON_CESSATIONOFOPERATION = 5,
  CRLREASON_CERTIFICATEHOLD = 6,
  CRLREASON_REMOVEFROMCRL = 8,
  CRLREASON_PRIVILEDGEWITHDRAWN = 9,
  CRLREASON_AACOMPROMISE = 10,
}

/** Bit flags. */
export enum LoggerLevel {
  NULL = 0,
  ERROR = 1,
  WARNING = 2,
  INFO = 4,
  DEBUG = 8,
  TRACE = 16,
  PROVIDER = 32,
  /**
   * The sum of the six flags, 1 + 2 + 4 + 8 + 16 + 32. A new flag has to be added here as well.
   */
  ALL = 63,
}
