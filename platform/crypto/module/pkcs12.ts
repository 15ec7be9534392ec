import { readBer, Tag } from '../asn1/ber';
import { expectPkcs12 } from '../files/pkcs12';
import { replaceFile } from '../provider/files';
import { readSmallFile, toDer } from '../x509/pem';
import { BaseObject } from './baseObject';

export interface Pkcs12Handle {
  /** Undefined until `load` or `import` is called. */
  der?: Uint8Array;
}

/** A PKCS#12 file. It is decrypted only by `Csp.importPkcs12`, with its password. */
export class PKCS12 extends BaseObject<Pkcs12Handle> {
  constructor(handle: Pkcs12Handle = {}) {
    super(handle);
  }

  static load(path: string): PKCS12 {
    const file = new PKCS12();
    file.load(path);
    return file;
  }

  static import(bytes: Uint8Array): PKCS12 {
    const file = new PKCS12();
    file.import(bytes);
    return file;
  }

  load(path: string): void {
    this.import(readSmallFile(path));
  }

  import(bytes: Uint8Array): void {
    // Ignore the extra bytes that some programs and web pages add at the end. The MAC of the file itself still detects damage.
    const der = bytes[0] === Tag.sequence ? readBer(bytes).raw : toDer(bytes);
    expectPkcs12(der);
    this.handle.der = der;
  }

  save(path: string): void {
    // Readable by its owner only, because it may contain a private key.
    replaceFile(path, this.der);
  }

  get der(): Uint8Array {
    if (!this.handle.der) throw new Error('The PKCS#12 file is empty');
    return this.handle.der;
  }
}
