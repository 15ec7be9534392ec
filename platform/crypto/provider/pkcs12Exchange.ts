import { buildPkcs12, openPkcs12 } from '../files/pkcs12';
import { parsePkcs8, publicKeyOfPrivate } from '../keys/privateKey';
import { parseCertificate, type CertificateData } from '../x509/certificate';
import { parseRevocationList } from '../x509/revocationList';
import { keyMark, type KeyContainers } from './keyContainers';
import { log } from './log';
import { provider } from './provider';

/** Makes a PKCS#12 file of a certificate, with its private key if that is wanted and allowed. */
export function exportPkcs12(certificate: CertificateData, withKey: boolean, password: string): Uint8Array {
  const fields = { certificates: [certificate.der], password, friendlyName: certificate.subjectFriendlyName };
  if (!withKey) return buildPkcs12(fields);
  const { containers } = provider();
  const container = containers.ofPublicKey(certificate.spki);
  if (!container) throw new Error('Нет закрытого ключа этого сертификата');
  if (!container.exportable) throw new Error('Закрытый ключ помечен как неэкспортируемый');
  const pkcs8 = containers.openKey(container);
  try {
    return buildPkcs12({ ...fields, key: parsePkcs8(pkcs8) });
  } finally {
    pkcs8.fill(0);
  }
}

/**
 * Puts each key into a container of its own and its certificate into MY; other certificates become intermediates or
 * contacts. A root inside such a file is never trusted by that.
 */
export function importPkcs12(der: Uint8Array, password: string): void {
  const { stores, containers } = provider();
  const { keys, certificates, revocationLists } = openPkcs12(der, password);
  const parsed = certificates.map((entry) => parseCertificate(entry.der));
  for (const { key, friendlyName } of keys) {
    const { spki } = publicKeyOfPrivate(key);
    if (containers.ofPublicKey(spki)) continue;
    const certificate = parsed.find((candidate) => keyMark(candidate.spki) === keyMark(spki));
    const name = freeName(containers, friendlyName || certificate?.subjectFriendlyName || 'PKCS#12');
    // It came as a file, so its owner may take it along again.
    containers.create(name, key, true);
    log('info', `Imported a private key into the container "${name}"`);
  }
  for (const object of parsed) {
    const container = containers.ofPublicKey(object.spki);
    if (container) containers.setCertificate(container.unique, object);
    const category = container ? 'MY' : object.basicConstraints?.ca ? 'CA' : 'AddressBook';
    stores.add(category, { type: 'CERTIFICATE', object });
  }
  for (const list of revocationLists) {
    stores.add('CA', { type: 'CRL', object: parseRevocationList(list) });
  }
}

function freeName(containers: KeyContainers, wanted: string): string {
  for (let i = 1; ; i++) {
    const name = i === 1 ? wanted : `${wanted} (${i})`;
    if (!containers.find(name)) return name;
  }
}
