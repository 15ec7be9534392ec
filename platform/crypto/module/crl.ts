/*
 * Gives callers a parsed X.509 revocation list with its fields as plain values. Bytes come in
 * through import or load of the base class, which extracts the DER, has it parsed here and keeps
 * the result in the handle. The getters read that stored data, so on a list that has not been
 * filled yet they throw instead of returning blanks.
 */
import { toHex } from '../bytes';
import { parseRevocationList, type RevocationListData } from '../x509/revocationList';
import { digestOidOf } from './certificate';
import { EncodedObject, type EncodedHandle } from './encodedObject';
import type { DataFormat } from './enums';

export type CrlHandle = EncodedHandle<RevocationListData>;

export class CRL extends EncodedObject<RevocationListData, CrlHandle> {
  constructor(handle: CrlHandle = {}) {
    super(handle);
  }

  static load(path: string, format?: DataFormat): CRL {
    const list = new CRL();
    list.load(path, format);
    return list;
  }

  static import(bytes: Uint8Array, format?: DataFormat): CRL {
    const list = new CRL();
    list.import(bytes, format);
    return list;
  }

  protected parse(der: Uint8Array): RevocationListData {
    return parseRevocationList(der);
  }

  /**
   * Selects the matching block when a PEM file holds several objects, and also names the object in
   * exported marker lines and in the error for an empty list.
   */
  protected get pemLabel(): string {
    return 'X509 CRL';
  }

  get issuerName(): string {
    return this.data.issuerName;
  }

  get issuerFriendlyName(): string {
    return this.data.issuerFriendlyName;
  }

  get lastUpdate(): Date {
    return this.data.thisUpdate;
  }

  /** 1970-01-01 if the CRL does not name a next update. */
  get nextUpdate(): Date {
    return this.data.nextUpdate ?? new Date(0);
  }

  get authorityKeyid(): string {
    return toHex(this.data.authorityKeyId ?? new Uint8Array());
  }

  get crlNumber(): string {
    return this.data.crlNumber;
  }

  get version(): number {
    return this.data.version;
  }

  get signatureAlgorithm(): string {
    return this.data.signatureAlgorithm.oid;
  }

  get signatureDigestAlgorithm(): string {
    return digestOidOf(this.data.signatureAlgorithm.oid);
  }
}
