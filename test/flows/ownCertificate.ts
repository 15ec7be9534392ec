/*
 * Gets a certificate for a key that the program itself creates, by letting the test CA answer the
 * program's request. The request passes through a new folder, and everything issued is imported
 * from there.
 */
import { mkdtempSync, readdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Page } from 'playwright-core';
import { testWorld } from '../../platform/crypto/test/openssl';
import { askMain, callWorker } from './requests';
import type { Workstation } from './workstation';

/** Has the program create a key and a certificate request. Issues the certificate with the test CA and imports it. */
export async function getOwnCertificate(station: Workstation, page: Page, name: string): Promise<void> {
  const folder = mkdtempSync(join(station.home, 'запрос-'));
  await callWorker(page, 'certificateRequest', {
    certificateRequests: { '2_5_4_3': name },
    CRKeyParametres: { digitalSignature: true, nonRepudiation: true, keyEncipherment: true },
    CRSavePath: folder,
  });
  // The folder was made for this call, so the request is the only file in it.
  const [request] = readdirSync(folder);
  const { root, issuer, revocationLists } = testWorld();
  // The issuing chain and revocation lists come before the certificate that depends on them.
  const files = [
    ['ROOT', root.certificate],
    ['CA', issuer.certificate],
    ...revocationLists.map((list) => ['CA', list] as const),
    ['MyAll', issuer.issueOn(readFileSync(join(folder, request!)))],
  ] as const;
  for (const [i, [store, content]] of files.entries()) {
    // The index keeps names apart, since several files go to the "CA" store.
    const path = join(folder, `${i}.${store}`);
    writeFileSync(path, content);
    const result = await askMain(page, 'importCertificate', { path, store });
    if (!result?.success) throw new Error(JSON.stringify(result));
  }
}
