import type { Store } from '../Store';

/**
 * What the check of a signed or encrypted letter has shown. Written by the letter's id: its Message-ID is the sender's
 * choice, and a forged twin must not take over "valid".
 */

/**
 * Of a signed letter; gives the time of the check. One that came encrypted may turn out to be signed only when it is opened.
 */
export function updateVerifyResult(
  store: Store,
  previewId: number,
  status: boolean,
  signingTime = '',
): string {
  const verifyTime = new Date().toISOString();
  store.run(
    'UPDATE Preview SET isSigned = 1, verifyStatus = ?, verifyTime = ?, signingTime = ? WHERE id = ?',
    status,
    verifyTime,
    signingTime,
    previewId,
  );
  return verifyTime;
}

interface DecryptResult {
  readonly decryptStatus: boolean;
  readonly plainText: string;
  readonly htmlBody: string;
  /** How many attachments the decrypted letter has. */
  readonly containAttachments: number;
}

export function updateDecryptResult(store: Store, previewId: number, result: DecryptResult): void {
  store.run(
    `UPDATE Preview SET decryptStatus = @decryptStatus, plainText = @plainText, htmlBody = @htmlBody,
       containAttachments = @containAttachments
     WHERE id = @previewId`,
    { ...result, previewId },
  );
}

/** The certificate is the JSON text of a `PkiItem`. */
export function messageSigningCertificateSave(store: Store, previewId: number, certValue: string): void {
  store.run('UPDATE Preview SET signerCert = ? WHERE id = ?', certValue, previewId);
}
