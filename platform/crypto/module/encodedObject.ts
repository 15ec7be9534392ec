import { HASH_LENGTH, hashBytes, hashNameByOid, type HashName } from '../algorithms/hash';
import { toHex } from '../bytes';
import { replaceFile } from '../provider/files';
import { readObjects, readSmallFile, toPem } from '../x509/pem';
import { BaseObject, comparisonSign } from './baseObject';
import { DataFormat } from './enums';

export interface EncodedHandle<Data> {
  /** Undefined until `import` or `load` is called. */
  data?: Data;
}

/** Base class of certificates and CRLs, which are both stored as files in DER or PEM. */
export abstract class EncodedObject<
  Data extends { readonly der: Uint8Array; readonly thumbprint: string },
  Handle extends EncodedHandle<Data>,
> extends BaseObject<Handle> {
  /** Throws if `der` is not an object of this kind, for example a CRL instead of a certificate. */
  protected abstract parse(der: Uint8Array): Data;
  /** The label in the PEM marker lines, such as "CERTIFICATE". */
  protected abstract get pemLabel(): string;

  get data(): Data {
    const { data } = this.handle;
    if (!data) throw new Error(`The ${this.pemLabel.toLowerCase()} is empty`);
    return data;
  }

  /** `_format` is ignored, because DER, PEM and bare Base64 are detected from the bytes. */
  import(bytes: Uint8Array, _format: DataFormat = DataFormat.DER): void {
    const objects = readObjects(bytes);
    const found = objects.find(({ label }) => label === this.pemLabel) ?? objects[0];
    this.handle.data = this.parse(found?.der ?? new Uint8Array());
  }

  load(path: string, format?: DataFormat): void {
    this.import(readSmallFile(path), format);
  }

  export(format: DataFormat = DataFormat.DER): Buffer {
    const { der } = this.data;
    return format === DataFormat.PEM ? Buffer.from(toPem(der, this.pemLabel)) : Buffer.from(der);
  }

  save(path: string, format?: DataFormat): void {
    replaceFile(path, this.export(format), 0o666);
  }

  /** `algorithm` is a `HashName` or a dotted OID. */
  hash(algorithm = 'sha1'): string {
    const name = hashNameByOid(algorithm) ?? (algorithm.toLowerCase().replace('-', '') as HashName);
    if (!(name in HASH_LENGTH)) throw new TypeError(`Unknown hash algorithm "${algorithm}"`);
    return toHex(hashBytes(name, this.data.der));
  }

  get thumbprint(): string {
    return this.data.thumbprint;
  }

  compare(other: this): -1 | 0 | 1 {
    return comparisonSign(Buffer.compare(this.data.der, other.data.der));
  }

  equals(other: this): boolean {
    return this.compare(other) === 0;
  }
}
