import type { Attachment } from '../../../../platform/mail/mime/readMessage';
import type { ParsedMessage } from '../../../../platform/mail/parseMessage';
import type { ErrorMsg } from '../../../types/errors';
import type { MailAccountProfile } from '../../../types/mailAccount';
import type { PkiItem } from '../../../types/pkiItem';
import { asErrorMsg, failure, messageOf } from '../../failure';
import { dataBase } from '../../singletons';
import { saveAttachmentsOfMany, type LetterAttachments } from '../letters/saveMessageAttachments';
import { saveSigner, signerOf } from '../letters/signer';
import { processReport, type Confirmation } from './reports';
import { noteForRules } from './runRules';
import type { RulesMay } from './whatRulesMay';

/** A letter whose row and source are stored. */
export interface StoredLetter {
  readonly previewId: number;
  readonly letter: Pick<
    ParsedMessage,
    'attachments' | 'htmlInlineAttachments' | 'decryptResult' | 'signerCertificate' | 'signerIssuers'
  >;
  /** Of a report: what it says. */
  readonly confirmations?: readonly Confirmation[];
  readonly rulesMay: RulesMay;
}

/** Whether nothing has to be stored beside the letter's row and source. */
export const isPlain = ({ letter, confirmations }: Omit<StoredLetter, 'previewId'>): boolean =>
  letter.attachments.length === 0 &&
  letter.htmlInlineAttachments.length === 0 &&
  !letter.signerCertificate &&
  !confirmations;

/** For a plain letter, in the transaction that stores it: afterwards nothing is left to do but what rules say. */
export function completePlain(account: MailAccountProfile, letter: StoredLetter): void {
  takeEarlierReports(letter);
  finish(account, [letter]);
}

/** Letters whose turn has come to nothing, because the store was busy for instance: the next pass begins with them. */
export const leftUndone = new Set<number>();

/**
 * Stores all that belongs to letters beside their rows, and notes them for the rules of their account, which the caller runs.
 * Gives the failures of each.
 */
export async function completeLetters(
  account: MailAccountProfile,
  letters: readonly StoredLetter[],
): Promise<(readonly ErrorMsg[])[]> {
  if (letters.length === 0) return [];
  try {
    return await complete(account, letters);
  } catch (error) {
    for (const { previewId } of letters) leftUndone.add(previewId);
    const about = { title: 'Не удалось сохранить приложения к письму' };
    return letters.map((_, index) => (index === 0 ? [asErrorMsg(error, 'completeLetters', about)] : []));
  }
}

/** The same person's letters may bring along different authorities. */
const keyOf = ({ signerCertificate, signerIssuers = [] }: StoredLetter['letter']): string =>
  [signerCertificate, ...signerIssuers].join('');

async function complete(
  account: MailAccountProfile,
  letters: readonly StoredLetter[],
): Promise<(readonly ErrorMsg[])[]> {
  const ofAttachments = await saveAttachmentsOfMany(letters.map(attachmentsOf));
  // Many letters come from few people, and looking at a certificate can mean asking its issuer.
  const signers = new Map<string, ReturnType<typeof signerOf>>();
  for (const { letter } of letters)
    if (!signers.has(keyOf(letter))) signers.set(keyOf(letter), signerOf(letter));
  const others: ErrorMsg[][] = [];
  for (const { previewId, letter, confirmations } of letters) {
    const errorMsgs = keepSigner(previewId, await signers.get(keyOf(letter)));
    for (const confirmation of confirmations ?? [])
      errorMsgs.push(...processReport(account.id, { ...confirmation, previewId }));
    others.push(errorMsgs);
  }
  const earlier = tryToTakeEarlierReports(letters);
  dataBase.transaction(() => finish(account, letters));
  return letters.map((_, index) => [...ofAttachments[index]!, ...others[index]!, ...earlier[index]!]);
}

/**
 * Whoever is killed before this has all that belongs to a letter done again, and after it only what rules say: so all of it is
 * done, and nobody gets two answers.
 */
function finish(account: MailAccountProfile, letters: readonly StoredLetter[]): void {
  for (const { previewId, letter } of letters)
    dataBase.updateMsgAttachCount(previewId, letter.attachments.length);
  noteForRules(
    account,
    letters
      .filter(({ rulesMay }) => rulesMay !== 'nothing')
      .map(({ previewId, rulesMay, confirmations }) => ({
        previewId,
        mayWrite: rulesMay === 'write' && !confirmations,
      })),
  );
}

/**
 * What was encrypted is only listed: whoever opens the letter gets it out of the letter itself. It would fill the memory
 * otherwise, as it must not lie in a file.
 */
const listed = ({ filename, mimeType, size, contentID }: Attachment): Attachment => ({
  ...{ filename, mimeType, size, contentID },
  content: new Uint8Array(),
});

function attachmentsOf({ previewId, letter }: StoredLetter): LetterAttachments {
  const { attachments, htmlInlineAttachments, decryptResult: isDecrypted } = letter;
  if (!isDecrypted) return { previewId, attachments, isDecrypted, htmlInlineAttachments };
  return {
    previewId,
    attachments: attachments.map(listed),
    isDecrypted,
    htmlInlineAttachments: htmlInlineAttachments.map(listed),
  };
}

function keepSigner(previewId: number, signer: PkiItem | undefined): ErrorMsg[] {
  if (saveSigner(previewId, signer)) return [];
  const title = 'Не удалось сохранить сертификат из сообщения';
  return [failure({ title, text: 'fetchAndSaveMessageByUid: saveSignerCert: false' })];
}

/** Reports may come before the letter that they are about. */
function takeEarlierReports({ previewId, confirmations }: StoredLetter): void {
  const place = confirmations ? undefined : dataBase.getMessagePreviewInfoById(previewId);
  const messageId = place?.messageId;
  if (messageId && dataBase.getRportsInfos(messageId).length > 0)
    dataBase.applyReportInfosForNewMessage(messageId, place.folderId);
}

function tryToTakeEarlierReports(letters: readonly StoredLetter[]): ErrorMsg[][] {
  const title = 'Ошибка при поиске отчёта для сообщения';
  const failed = (previewId: number, error: unknown) =>
    failure({
      title,
      text: `При попытке найти отчёт для сообщения с ID=${previewId}: ${messageOf(error)}`,
    });
  try {
    dataBase.transaction(() => letters.forEach(takeEarlierReports));
    return letters.map(() => []);
  } catch (error) {
    return letters.map(({ previewId }, index) => (index === 0 ? [failed(previewId, error)] : []));
  }
}
