import { readSerializedStore } from '../files/serializedStore';
import type { Stored, StoredItem } from '../provider/certificateStores';
import { provider } from '../provider/provider';
import { toHex } from '../bytes';
import { parseCertificate } from '../x509/certificate';
import { readSmallFile } from '../x509/pem';
import { BaseObject } from './baseObject';
import { Certificate, digestOidOf } from './certificate';
import { CertificateCollection } from './collections';
import { CRL } from './crl';

/** The provider's name in the records of the store. It must not change, because stored settings contain it. */
const PROVIDER = 'CRYPTOPRO';

/** A certificate or CRL of the store as a plain record. */
export interface StoreItem {
  readonly id: string;
  readonly format: string;
  readonly type: string;
  readonly category: string;
  readonly provider: string;
  readonly uri: string;
  readonly hash: string;
  readonly subjectName?: string;
  readonly subjectFriendlyName?: string;
  readonly issuerName?: string;
  readonly issuerFriendlyName?: string;
  readonly serial?: string;
  readonly notBefore?: Date;
  readonly notAfter?: Date;
  readonly lastUpdate?: Date;
  readonly nextUpdate?: Date;
  readonly authorityKeyid?: string;
  readonly crlNumber?: string;
  /** Unique name of the container with the private key, or an empty string. */
  readonly key?: string;
  readonly organizationName?: string;
  readonly signatureAlgorithm?: string;
  readonly signatureDigestAlgorithm?: string;
  readonly publicKeyAlgorithm?: string;
}

export interface StoreFilter {
  readonly type?: readonly string[];
  readonly provider?: readonly string[];
  readonly category?: readonly string[];
  readonly hash?: string;
  readonly subjectName?: string;
  readonly subjectFriendlyName?: string;
  readonly issuerName?: string;
  readonly issuerFriendlyName?: string;
  readonly serial?: string;
}

const described = new WeakMap<Stored, StoreItem>();

function describe(item: StoredItem): StoreItem {
  const { stored } = item;
  const known = described.get(stored) ?? describeAnew(item);
  described.set(stored, known);
  return known;
}

/** Adds the name of the key container. It is never cached, because containers may be added and removed at any time. */
function withKey(stored: Stored, item: StoreItem): StoreItem {
  if (stored.type === 'CRL') return item;
  return { ...item, key: provider().containers.ofPublicKey(stored.object.spki)?.unique ?? '' };
}

function describeAnew({ category, stored }: StoredItem): StoreItem {
  const { type, object } = stored;
  const common = {
    id: [PROVIDER, category, object.thumbprint].join('_'),
    format: 'DER',
    type,
    category,
    provider: PROVIDER,
    uri: `${category}/${object.thumbprint}`,
    hash: object.thumbprint,
    issuerName: object.issuerName,
    issuerFriendlyName: object.issuerFriendlyName,
    authorityKeyid: toHex(object.authorityKeyId ?? new Uint8Array()),
    signatureAlgorithm: object.signatureAlgorithm.oid,
    signatureDigestAlgorithm: digestOidOf(object.signatureAlgorithm.oid),
  };
  if (type === 'CRL') {
    const { thisUpdate: lastUpdate, nextUpdate, crlNumber } = object;
    return { ...common, lastUpdate, nextUpdate, crlNumber };
  }
  return {
    ...common,
    subjectName: object.subjectName,
    subjectFriendlyName: object.subjectFriendlyName,
    serial: object.serial,
    notBefore: object.notBefore,
    notAfter: object.notAfter,
    organizationName: object.organizationName,
    publicKeyAlgorithm: object.publicKeyAlgorithm,
  };
}

const TEXTS = [
  'hash',
  'subjectName',
  'subjectFriendlyName',
  'issuerName',
  'issuerFriendlyName',
  'serial',
] as const;

function matches(item: StoreItem, filter: StoreFilter): boolean {
  const isAmong = (values: readonly string[] | undefined, value: string): boolean =>
    !values?.length || values.includes(value);
  return (
    isAmong(filter.type, item.type) &&
    isAmong(filter.provider, item.provider) &&
    isAmong(filter.category, item.category) &&
    TEXTS.every((name) => !filter[name] || filter[name] === item[name])
  );
}

/** Argument for methods such as `PkiStore.addCert`, which expect a provider although there is only one. */
export class StoreProvider extends BaseObject {
  constructor() {
    super(provider());
  }

  hasPrivateKey(certificate: Certificate): boolean {
    return provider().containers.ofPublicKey(certificate.data.spki) !== undefined;
  }
}

/** The provider's certificates and CRLs. Each call also sees the changes by other processes. */
export class PkiStore extends BaseObject {
  /** A path (of a cache file) is accepted but ignored, because the items are kept in memory. */
  constructor(pathOrHandle: string | object) {
    if (!pathOrHandle) throw new TypeError('PkiStore::constructor: Wrong input param');
    super(typeof pathOrHandle === 'string' ? provider() : pathOrHandle);
  }

  /** Reads the certificates of a serialized store (SST) from a path or bytes, without installing them. */
  static importSST(source: string | Uint8Array): CertificateCollection {
    const bytes = typeof source === 'string' ? readSmallFile(source) : source;
    const { certificates } = readSerializedStore(bytes);
    return new CertificateCollection(certificates.map((der) => ({ data: parseCertificate(der) })));
  }

  addProvider(_provider: object): void {
    // Nothing to do: the only provider is always present.
  }

  find(filter: StoreFilter = {}): StoreItem[] {
    return provider()
      .stores.items(filter.category)
      .filter((item) => matches(describe(item), filter))
      .map((item) => withKey(item.stored, describe(item)));
  }

  /** Paths of damaged certificates and CRLs. `find` leaves them out. */
  damagedFiles(): string[] {
    return provider().stores.damagedFiles();
  }

  /** Paths of damaged private keys. Their containers are not listed. */
  damagedKeys(): string[] {
    return provider().containers.damagedFiles();
  }

  getItem(item: { readonly type?: string; readonly hash?: string; readonly category?: string }) {
    const { type, hash = '', category } = item;
    if (type !== 'CERTIFICATE' && type !== 'CRL') return undefined;
    const found = provider().stores.find(type, hash, category);
    return found?.type === 'CRL'
      ? CRL.wrap({ data: found.object })
      : Certificate.wrap(found && { data: found.object });
  }

  addCert(_provider: object, category: string, certificate: Certificate, _flags?: unknown, _type?: number) {
    return this.add(category, { type: 'CERTIFICATE', object: certificate.data });
  }

  addCrl(_provider: object, category: string, list: CRL) {
    return this.add(category, { type: 'CRL', object: list.data });
  }

  deleteCert(_provider: object, category: string, certificate: Certificate): void {
    provider().stores.remove(category, { type: 'CERTIFICATE', object: certificate.data });
  }

  deleteCrl(_provider: object, category: string, list: CRL): void {
    provider().stores.remove(category, { type: 'CRL', object: list.data });
  }

  private add(category: string, stored: Stored): string {
    provider().stores.add(category, stored);
    return `${category}/${stored.object.thumbprint}`;
  }
}
