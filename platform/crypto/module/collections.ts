/*
 * Keeps lists of handles for certificates, CRLs and extensions, and wraps a handle in its class on
 * access. The base class does the storing, while each subclass supplies `make`, which builds the
 * object.
 */
import { BaseObject } from './baseObject';
import { Certificate, type CertificateHandle } from './certificate';
import { CRL, type CrlHandle } from './crl';
import { Extension, type ExtensionHandle } from './extension';

/** A list of objects of one class. `items` throws if the index is out of range. */
abstract class Collection<Handle extends object, T extends BaseObject<Handle>> extends BaseObject<Handle[]> {
  constructor(handles: Handle[] = []) {
    super(handles);
  }

  protected abstract make(handle: Handle | undefined): T;

  get length(): number {
    return this.handle.length;
  }

  items(index: number): T {
    // An index out of range reads undefined, which `make` hands on to `wrap`.
    return this.make(this.handle[index]);
  }

  push(element: T): void {
    // Only the handle is kept, not the element, and duplicates are not filtered out.
    this.handle.push(element.handle);
  }
}

export class CertificateCollection extends Collection<CertificateHandle, Certificate> {
  protected make(handle: CertificateHandle | undefined): Certificate {
    return Certificate.wrap(handle);
  }
}

export class CrlCollection extends Collection<CrlHandle, CRL> {
  protected make(handle: CrlHandle | undefined): CRL {
    return CRL.wrap(handle);
  }
}

export class ExtensionCollection extends Collection<ExtensionHandle, Extension> {
  protected make(handle: ExtensionHandle | undefined): Extension {
    return Extension.wrap(handle);
  }
}
