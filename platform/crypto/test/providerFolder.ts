import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { mkdtempSync } from 'node:fs';
import { join } from 'node:path';
import { parsePkcs8 } from '../keys/privateKey';
import type { Callback } from '../module/callbacks';
import { Certificate } from '../module/certificate';
import { provider, type ProviderSettings } from '../provider/provider';
import { parseCertificate } from '../x509/certificate';
import { parseRevocationList } from '../x509/revocationList';
import { testFolder, type Holder, type TestWorld } from './openssl';

/** Settings with a new temporary folder. Keys are really encrypted on disk. */
export function aProviderFolder(): ProviderSettings {
  const key = randomBytes(32);
  return {
    folder: mkdtempSync(join(testFolder(), 'provider-')),
    seal(secret) {
      const iv = randomBytes(12);
      const cipher = createCipheriv('aes-256-gcm', key, iv);
      return Buffer.concat([iv, cipher.update(secret), cipher.final(), cipher.getAuthTag()]);
    },
    open(sealed) {
      const decipher = createDecipheriv('aes-256-gcm', key, sealed.subarray(0, 12));
      decipher.setAuthTag(sealed.subarray(-16));
      return Buffer.concat([decipher.update(sealed.subarray(12, -16)), decipher.final()]);
    },
  };
}

/** Fills the current provider as a user would: with a trusted root, the issuer and the revocation lists. */
export function trustWorld({ root, issuer, revocationLists }: TestWorld): void {
  const { stores } = provider();
  stores.add('ROOT', { type: 'CERTIFICATE', object: parseCertificate(root.certificate) });
  stores.add('CA', { type: 'CERTIFICATE', object: parseCertificate(issuer.certificate) });
  for (const list of revocationLists) stores.add('CA', { type: 'CRL', object: parseRevocationList(list) });
}

/** Stores the holder's certificate in MY and the key in a container. */
export function installHolder(holder: Holder): Certificate {
  const { stores, containers } = provider();
  const object = parseCertificate(holder.certificate);
  const name = `${object.subjectFriendlyName} ${object.serial}`;
  containers.create(name, parsePkcs8(holder.key), true);
  containers.setCertificate(name, object);
  stores.add('MY', { type: 'CERTIFICATE', object });
  return new Certificate({ data: object });
}

/** Turns a function with a callback into a promise. */
export const done = <T = void>(start: (callback: Callback<T>) => void): Promise<T> =>
  new Promise((resolve, reject) => {
    start((error, result) => (error === null ? resolve(result as T) : reject(new Error(error))));
  });
