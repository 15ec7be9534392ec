import { HASH_LENGTH, hashBytes, hashNameByOid, type HashName } from '../algorithms/hash';
import { toHex } from '../bytes';
import { replaceFile } from '../provider/files';
import { readObjects, readSmallFile, toPem } from '../x509/pem';
import { BaseObject, signOf } from './baseObject';
import { DataFormat } from './enums';

export interface EncodedHandle<Data> {
  /** Missing in an empty object, which `import` or `load` fills. */
  data?: Data;
}

/** What certificates and revocation lists have in common: they are signed structures that files hold. */
export abstract class EncodedObject<
  Data extends { readonly der: Uint8Array; readonly thumbprint: string },
  Handle extends EncodedHandle<Data>,
> extends BaseObject<Handle> {
  /** Throws for bytes of another kind. */
  protected abstract parse(der: Uint8Array): Data;
  /** The words between the hyphens of the PEM form. */
  protected abstract get pemLabel(): string;

  get data(): Data {
    const { data } = this.handle;
    if (!data) throw new Error(`The ${this.pemLabel.toLowerCase()} is empty`);
    return data;
  }

  /** The bytes themselves tell DER, PEM and bare Base64 apart, whatever format is named. */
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

  /** Takes the names of `hash.ts` and dotted identifiers. */
  hash(algorithm = 'sha1'): string {
    const name = hashNameByOid(algorithm) ?? (algorithm.toLowerCase().replace('-', '') as HashName);
    if (!(name in HASH_LENGTH)) throw new TypeError(`Unknown hash algorithm "${algorithm}"`);
    return toHex(hashBytes(name, this.data.der));
  }

  get thumbprint(): string {
    return this.data.thumbprint;
  }

  compare(other: this): -1 | 0 | 1 {
    return signOf(Buffer.compare(this.data.der, other.data.der));
  }

  equals(other: this): boolean {
    return this.compare(other) === 0;
  }
}
