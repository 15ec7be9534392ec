import { readParam, writeParam } from '../settings/userParams';
import { IN_JSON_LIST } from '../statements';
import type { Store } from '../Store';

/**
 * Results of checking signed and encrypted letters. They are stored by id, not by Message-ID: a forger can copy the Message-ID of
 * a letter, but must not get its "valid" verdict.
 */

/**
 * Stores whether the signature is valid, and returns the time of the check. Also sets `isSigned`, as an encrypted letter may turn
 * out to be signed only when it is decrypted.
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

/** Returns the ids of signed letters, newest first. */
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

/** Skips letters whose `signerCert` is missing or is not valid JSON. */
export const getSigners = (store: Store, previewIds: readonly number[]): StoredSigner[] =>
  store.rows<StoredSigner>(
    `SELECT id, accountId, folderId, signerCert FROM Preview WHERE id ${IN_JSON_LIST} AND json_valid(signerCert)`,
    JSON.stringify(previewIds),
  );

const JUDGED_AT = 'signersJudgedAt';

/** Start time of the last completed `reverifySigners`, in ms since 1970; 0 if none. */
export const getSignersJudgedAt = (store: Store): number => Number(readParam(store, JUDGED_AT, true) ?? 0);

export const noteSignersJudged = (store: Store, at: number): void => writeParam(store, JUDGED_AT, String(at));
