import { setImmediate as nextTurn } from 'node:timers/promises';
import { providerChangedAt, watchProvider } from '../../../../platform/crypto';
import { wholeOf } from '../../../../platform/mail/mime/LetterSource';
import { unwrapSmime } from '../../../../platform/mail/smime/unwrapSmime';
import { ONE_HOUR, VERDICT_MAX_AGE } from '../../../constants/time';
import { isRecent } from '../../../shared/isRecent';
import { signersOf } from '../../../shared/mail/letterVerdict';
import type { LetterSigner } from '../../../types/mailMessage';
import { inTempSubfolder } from '../../files';
import { dataBase } from '../../singletons';
import { scheduleFolderRefresh } from '../sync/notify/folderRefresh';
import { storedSource } from './letterSource';
import { saveSigner, signerOf } from './signer';

/** Letters per batch. The worker cannot answer other requests while it reads a batch. */
const BATCH_SIZE = 50;

const keyOf = (signer: LetterSigner): string =>
  signersOf(signer)
    .map(({ hash }) => hash)
    .join();

const verdictIn = (signer: LetterSigner): string =>
  JSON.stringify(
    signersOf(signer).map(({ status, isUnproven, wasValid }) => [status, isUnproven, wasValid].map(Boolean)),
  );

/**
 * Cache key for the verdict on a signer. The certificate alone is not enough: one letter may have come before it expired and
 * another one later, and letters may contain different CA certificates.
 */
const markOf = (signer: LetterSigner): string =>
  [keyOf(signer), verdictIn(signer), signer.issuersMark].join(' ');

let latest = 0;

/**
 * Checks the signers of all letters again, so that lists show current verdicts even for letters that nobody opens. Signers with
 * the same `markOf` are checked once. A new call stops the one before.
 */
export async function reverifySigners(): Promise<void> {
  const run = ++latest;
  const began = Date.now();
  const judged = new Map<string, LetterSigner | undefined>();
  const ids = dataBase.getSignedLetters();
  for (let next = 0; next < ids.length && run === latest; next += BATCH_SIZE) {
    const letters = dataBase
      .getSigners(ids.slice(next, next + BATCH_SIZE))
      .map((letter) => ({ ...letter, stored: JSON.parse(letter.signerCert) as LetterSigner }));
    for (const { id, stored } of letters) {
      const key = markOf(stored);
      if (!judged.has(key)) judged.set(key, await judge(id, stored));
      if (run !== latest) return;
    }
    dataBase.transaction(() => {
      for (const { id, accountId, folderId, stored } of letters) {
        const signer = judged.get(markOf(stored));
        if (!signer || verdictIn(signer) === verdictIn(stored)) continue;
        if (saveSigner(id, signer) && accountId) scheduleFolderRefresh(accountId, folderId);
      }
    });
    await nextTurn();
  }
  if (run === latest) dataBase.noteSignersJudged(began);
}

/** Leaves the first seconds after the start to more urgent work. */
const START_DELAY_MS = 5000;

/** Whether certificates or revocation lists have changed since the last complete check, or that check is some hours old. */
const isDue = (judgedAt: number): boolean =>
  providerChangedAt() > judgedAt || !isRecent(judgedAt, VERDICT_MAX_AGE);

/** Runs `reverifySigners` whenever certificates or revocation lists change, and every few hours. */
export function scheduleSignerVerification(): void {
  const judge = () => void reverifySigners().catch(console.error);
  watchProvider(judge);
  const judgeWhenDue = () => {
    try {
      if (isDue(dataBase.getSignersJudgedAt())) judge();
    } catch (error) {
      console.error(error);
    }
  };
  // Something may have changed while the program was closed, or the last check may not have been completed.
  setTimeout(judgeWhenDue, START_DELAY_MS).unref();
  setInterval(judgeWhenDue, ONE_HOUR).unref();
}

/** Returns the signer with the new verdict, or undefined if there is no final one. */
async function judge(previewId: number, stored: LetterSigner): Promise<LetterSigner | undefined> {
  const [signerCertificate, ...others] = signersOf(stored).map(({ x509 = '' }) => x509);
  const signer = await signerOf({ signerCertificate, cosignerCertificates: others }, stored);
  // The letter itself may contain the CA certificates that are missing on this computer.
  const known = signer && isExplained(signer) ? signer : await signerIn(previewId, stored);
  // Never store a preliminary verdict (`isUnanswered`: a CA has not answered in time).
  return known && keyOf(known) === keyOf(stored) && !known.isUnanswered
    ? { ...known, issuersMark: stored.issuersMark }
    : undefined;
}

const isExplained = (signer: LetterSigner): boolean =>
  signersOf(signer).every(({ status, isRevoked, isUnproven }) => status || isRevoked || isUnproven);

async function signerIn(previewId: number, stored: LetterSigner): Promise<LetterSigner | undefined> {
  try {
    const source = await storedSource(previewId);
    if (!source) return undefined;
    return await inTempSubfolder(async (folder) =>
      signerOf((await unwrapSmime(await wholeOf(source), folder)).protection, stored),
    );
  } catch (error) {
    // One unreadable letter must not stop the check of the others.
    console.error(`Letter ${previewId} cannot be read:`, error);
    return undefined;
  }
}
