import { DamagedFileError } from '../files/errors';
import { buildPkcs12, openPkcs12 } from '../files/pkcs12';
import { publicKeyOfPrivate } from '../keys/privateKey';
import { parseCertificate, type CertificateData } from '../x509/certificate';
import { parseRevocationList } from '../x509/revocationList';
import type { Category, Stored } from './certificateStores';
import { keyMark, plainName, withKey, type KeyContainers } from './keyContainers';
import { log } from './log';
import { provider } from './provider';

/** Makes a PKCS#12 file of a certificate, with its private key if that is wanted and allowed. */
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
  /** The number of private keys: some files hold certificates alone. */
  readonly keys: number;
  readonly certificates: readonly CertificateData[];
  /** The number of certificates and lists that cannot be read. */
  readonly damaged: number;
}

/**
 * Puts each key into a container of its own and its certificate into MY; other certificates become intermediates or
 * contacts. A root inside such a file is never trusted by that. What fails halfway leaves nothing behind; a certificate that
 * cannot be read keeps nobody from the key.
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
    // A root that is trusted already is not listed a second time.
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
      const certificate = certificates.find((candidate) => keyMark(candidate.spki) === keyMark(spki));
      // Other providers give the whole name of their container, with its place.
      const names = [friendlyName, certificate?.subjectFriendlyName].map((one = '') => plainName(one));
      const name = freeName(containers, names.find(Boolean) ?? 'PKCS#12');
      // It came as a file, so its owner may take it along again.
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
