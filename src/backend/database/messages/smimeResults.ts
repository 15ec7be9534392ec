import { readParam, writeParam } from '../settings/userParams';
import { LISTED } from '../statements';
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

/** The newest first. The index alone tells them. */
export const getSignedLetters = (store: Store): number[] =>
  store
    .rows<{ id: number }>(
      'SELECT id FROM Preview INDEXED BY preview_by_account_and_date WHERE isSigned = 1 ORDER BY date DESC',
    )
    .map(({ id }) => id);

interface StoredSigner {
  readonly id: number;
  readonly accountId: number | null;
  readonly folderId: number;
  readonly signerCert: string;
}

/** Of those letters that have a readable one, with their places. */
export const getSigners = (store: Store, previewIds: readonly number[]): StoredSigner[] =>
  store.rows<StoredSigner>(
    `SELECT id, accountId, folderId, signerCert FROM Preview WHERE id ${LISTED} AND json_valid(signerCert)`,
    JSON.stringify(previewIds),
  );

const JUDGED_AT = 'signersJudgedAt';

/** When the last look at all signers began that has come to its end; 0 when none has. */
export const getSignersJudgedAt = (store: Store): number => Number(readParam(store, JUDGED_AT, true) ?? 0);

export const noteSignersJudged = (store: Store, at: number): void => writeParam(store, JUDGED_AT, String(at));
