import { createHash } from 'node:crypto';
import { readFileSync, readdirSync, rmSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { CertificateData } from '../x509/certificate';
import { serialKey, type RevocationListData } from '../x509/revocationList';
import { makePrivateFolder } from './files';
import { log } from './log';

type Numbered = Pick<CertificateData, 'serialBytes'>;
type Issuer = Pick<CertificateData, 'spki'>;

/**
 * Stores until when each certificate is known not to be revoked, one small file per certificate. Signatures with a
 * time stamp need this after the certificate has expired, because CAs drop expired certificates from their revocation
 * lists.
 */
export class GoodStatusStore {
  constructor(private readonly folder: string) {
    makePrivateFolder(folder);
  }

  until(certificate: Numbered, issuer: Issuer): Date | undefined {
    try {
      const date = new Date(readFileSync(this.pathOf(certificate, issuer), 'latin1'));
      // A power cut may leave an empty file.
      return Number.isNaN(date.getTime()) ? undefined : date;
    } catch {
      return undefined;
    }
  }

  note(certificate: Numbered, issuer: Issuer, until: Date): void {
    try {
      writeFileSync(this.pathOf(certificate, issuer), until.toISOString(), { mode: 0o600 });
    } catch (error) {
      log('warning', 'Cannot note until when a certificate is not revoked', error);
    }
  }

  remove(certificate: Numbered, issuer: Issuer): void {
    rmSync(this.pathOf(certificate, issuer), { force: true });
  }

  /** Deletes the records of all certificates that this revocation list contains. */
  removeRevoked(list: RevocationListData, issuer: Issuer): void {
    const prefix = prefixOf(issuer);
    const noted = new Set(readdirSync(this.folder).filter((name) => name.startsWith(prefix)));
    if (noted.size === 0) return;
    for (const serial of list.serials()) {
      if (noted.has(prefix + serial)) rmSync(join(this.folder, prefix + serial), { force: true });
    }
  }

  private pathOf({ serialBytes }: Numbered, issuer: Issuer): string {
    return join(this.folder, prefixOf(issuer) + serialKey(serialBytes));
  }
}

const prefixOf = ({ spki }: Issuer): string => `${createHash('sha1').update(spki).digest('hex')}-`;
