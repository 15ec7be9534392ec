import { setImmediate as nextTurn } from 'node:timers/promises';
import { providerChangedAt, watchProvider } from '../../../../platform/crypto';
import { wholeOf } from '../../../../platform/mail/mime/LetterSource';
import { unwrapSmime } from '../../../../platform/mail/smime/unwrapSmime';
import { ONE_HOUR, VERDICTS_HOLD } from '../../../constants/time';
import { isRecent } from '../../../shared/isRecent';
import { signersOf } from '../../../shared/mail/letterVerdict';
import type { LetterSigner } from '../../../types/mailMessage';
import { inTempSubfolder } from '../../files';
import { dataBase } from '../../singletons';
import { scheduleFolderRefresh } from '../sync/notify/folderRefresh';
import { storedSource } from './letterSource';
import { saveSigner, signerOf } from './signer';

/** Reading them takes some milliseconds, in which nobody else gets an answer. */
const AT_ONCE = 50;

const keyOf = (signer: LetterSigner): string =>
  signersOf(signer)
    .map(({ hash }) => hash)
    .join();

const verdictIn = (signer: LetterSigner): string =>
  JSON.stringify(
    signersOf(signer).map(({ status, isUnproven, wasValid }) => [status, isUnproven, wasValid].map(Boolean)),
  );

/**
 * Some of a person's letters may have come before his certificate expired, and others after that; and some may bring along the
 * authorities that are missing here.
 */
const markOf = (signer: LetterSigner): string =>
  [keyOf(signer), verdictIn(signer), signer.issuersMark].join(' ');

let latest = 0;

/**
 * Authorities, revocation lists or keys have come or gone: has the lists of letters say what signatures are worth now, also of
 * letters that nobody opens. Many letters come from few people, of whom each is judged once. The next change begins anew.
 */
export async function reverifySigners(): Promise<void> {
  const run = ++latest;
  const began = Date.now();
  const judged = new Map<string, LetterSigner | undefined>();
  const ids = dataBase.getSignedLetters();
  for (let next = 0; next < ids.length && run === latest; next += AT_ONCE) {
    const letters = dataBase
      .getSigners(ids.slice(next, next + AT_ONCE))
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

/** At the start others have more urgent work. */
const START_DELAY_MS = 5000;

/** Authorities revoke at any time, and may have been out of reach when a letter came. */
const isDue = (judgedAt: number): boolean =>
  providerChangedAt() > judgedAt || !isRecent(judgedAt, VERDICTS_HOLD);

/** Judges signers whenever it is time for that, from now on. */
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
  // The program may have been closed when something changed, or before all were judged.
  setTimeout(judgeWhenDue, START_DELAY_MS).unref();
  setInterval(judgeWhenDue, ONE_HOUR).unref();
}

/** Nothing where no more is known than before. */
async function judge(previewId: number, stored: LetterSigner): Promise<LetterSigner | undefined> {
  const [signerCertificate, ...others] = signersOf(stored).map(({ x509 = '' }) => x509);
  const signer = await signerOf({ signerCertificate, cosignerCertificates: others }, stored);
  // The letter may have brought along the authorities that are missing here.
  const known = signer && isExplained(signer) ? signer : await signerIn(previewId, stored);
  // An authority may have still to answer.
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
    // Its attachments are of no interest.
    return await inTempSubfolder(async (folder) =>
      signerOf((await unwrapSmime(await wholeOf(source), folder)).protection, stored),
    );
  } catch (error) {
    // One letter that cannot be read keeps nobody else from being judged.
    console.error(`Letter ${previewId} cannot be read:`, error);
    return undefined;
  }
}
