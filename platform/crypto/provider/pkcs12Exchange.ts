import { DamagedFileError } from '../files/errors';
import { buildPkcs12, openPkcs12 } from '../files/pkcs12';
import { publicKeyOfPrivate } from '../keys/privateKey';
import { parseCertificate, type CertificateData } from '../x509/certificate';
import { parseRevocationList } from '../x509/revocationList';
import type { Category, Stored } from './certificateStores';
import { publicKeyId, plainName, withKey, type KeyContainers } from './keyContainers';
import { log } from './log';
import { provider } from './provider';

/** Returns the certificate as a PKCS#12 file. Throws if the private key is wanted but missing or not exportable. */
export function exportPkcs12(
  certificate: CertificateData,
  withPrivateKey: boolean,
  password: string,
): Uint8Array {
  const fields = { certificates: [certificate.der], password, friendlyName: certificate.subjectFriendlyName };
  if (!withPrivateKey) return buildPkcs12(fields);
  const { containers } = provider();
  const container = containers.ofPublicKey(certificate.spki);
  if (!container) throw new Error('Нет закрытого ключа этого сертификата');
  if (!container.exportable) throw new Error('Закрытый ключ помечен как неэкспортируемый');
  return withKey(containers.openKey(container), (key) => buildPkcs12({ ...fields, key }));
}

export interface Pkcs12Import {
  /** Number of private keys; 0 if the file holds only certificates. */
  readonly keys: number;
  readonly certificates: readonly CertificateData[];
  /** Number of certificates and revocation lists that cannot be read. */
  readonly damaged: number;
}

/**
 * Stores each private key in a new container, unless it has one, and its certificate in MY. Other certificates go to CA
 * or AddressBook, never to ROOT, so that the file cannot make a CA trusted. Unreadable certificates are skipped. If
 * the import fails, new containers and certificates are removed again.
 */
export function importPkcs12(der: Uint8Array, password: string): Pkcs12Import {
  const { stores, containers } = provider();
  const contents = openPkcs12(der, password);
  let damaged = 0;
  const readAll = <T>(all: readonly Uint8Array[], read: (der: Uint8Array) => T): T[] =>
    all.flatMap((one) => {
      try {
        return [read(one)];
      } catch {
        damaged++;
        return [];
      }
    });
  const certificates = readAll(
    contents.certificates.map((entry) => entry.der),
    parseCertificate,
  );
  const lists = readAll(contents.revocationLists, parseRevocationList);
  if (damaged > 0 && contents.keys.length + certificates.length + lists.length === 0)
    throw new DamagedFileError();
  const undo: (() => void)[] = [];
  const store = (category: Category, stored: Stored): void => {
    const isKnown = stores.find(stored.type, stored.object.thumbprint) !== undefined;
    // Leave a known object in its category: a root that is already in ROOT must not appear in CA as well.
    if (isKnown && category !== 'MY') return;
    stores.add(category, stored);
    if (!isKnown) undo.push(() => stores.remove(category, stored));
  };
  try {
    for (const { key, friendlyName } of contents.keys) {
      const { spki } = publicKeyOfPrivate(key);
      const known = containers.ofPublicKey(spki);
      if (known) {
        if (containers.restore(known, key))
          log('info', `Restored the private key of the container "${known.name}"`);
        continue;
      }
      const certificate = certificates.find((candidate) => publicKeyId(candidate.spki) === publicKeyId(spki));
      // Other providers write the full name of their container (`\\.\LOCATION\name`), so remove the location.
      const names = [friendlyName, certificate?.subjectFriendlyName].map((one = '') => plainName(one));
      const name = freeName(containers, names.find(Boolean) ?? 'PKCS#12');
      // Exportable, since the user already has the key as a file.
      containers.create(name, key, true);
      undo.push(() => containers.remove(name));
      log('info', `Imported a private key into the container "${name}"`);
    }
    for (const object of certificates) {
      const container = containers.ofPublicKey(object.spki);
      if (container) containers.setCertificate(container.unique, object);
      const category = container ? 'MY' : object.basicConstraints?.ca ? 'CA' : 'AddressBook';
      store(category, { type: 'CERTIFICATE', object });
    }
    for (const object of lists) store('CA', { type: 'CRL', object });
    return { keys: contents.keys.length, certificates, damaged };
  } catch (error) {
    for (const step of undo) step();
    throw error;
  }
}

function freeName(containers: KeyContainers, wanted: string): string {
  for (let i = 1; ; i++) {
    const name = i === 1 ? wanted : `${wanted} (${i})`;
    if (!containers.isTaken(name)) return name;
  }
}
