import { ExtensionOid, extensionFromText, type TypedExtension } from '../x509/extensions';
import { attributeOid } from '../x509/names';
import { BaseObject } from './baseObject';

export interface OidHandle {
  /** Dotted OID. */
  readonly value: string;
}

const oidByName = (name: string): string | undefined =>
  (ExtensionOid as Readonly<Record<string, string>>)[name] ?? attributeOid(name);

/** An object identifier, created from a dotted OID or from a short name such as "keyUsage" or "CN". */
export class Oid extends BaseObject<OidHandle> {
  constructor(oid: string | OidHandle) {
    const value = typeof oid === 'string' ? oidByName(oid) : oid?.value;
    if (typeof value !== 'string') throw new TypeError('Oid::constructor: Wrong input param');
    super({ value });
  }

  get value(): string {
    return this.handle.value;
  }
}

export interface ExtensionHandle {
  /** Undefined if the extension was created without a value. Requests leave it out then. */
  readonly data?: TypedExtension;
}

/** An extension for a certificate request, created from its type and its value as text. */
export class Extension extends BaseObject<ExtensionHandle> {
  constructor(typeOrHandle?: Oid | ExtensionHandle, value?: string) {
    if (!(typeOrHandle instanceof Oid)) super(typeOrHandle ?? {});
    else super(value ? { data: extensionFromText(typeOrHandle.value, value) } : {});
  }

  get typeId(): Oid {
    return Oid.wrap(this.handle.data && { value: this.handle.data.oid });
  }

  get critical(): boolean {
    return this.handle.data?.critical ?? false;
  }
}
