import type { ParsedMessage } from '../../../../../platform/mail/parseMessage';
import type { MailAccountProfile } from '../../../../types/mailAccount';
import type { FiledAttachment } from '../../../database/attachments/saveAttachment';
import { dataBase } from '../../../singletons';
import type { Signers } from '../../letters/signer';
import { rulesOf } from '../../rules/rulesOf';
import { takeOwnNotice, type Confirmation } from './reports';
import type { RulesMay } from './allowedRuleActions';

/** A letter whose row and source are stored. */
export interface StoredLetter {
  readonly previewId: number;
  readonly letter: Pick<ParsedMessage, 'attachments' | 'htmlInlineAttachments' | 'decryptResult'> & Signers;
  /** Of a report: what it says. */
  readonly confirmations?: readonly Confirmation[];
  readonly rulesMay: RulesMay;
}

/** Whether a letter can be stored at once with all that belongs to it. Who has signed one takes longer to find out. */
export const isSimple = ({ letter, confirmations }: Omit<StoredLetter, 'previewId'>): boolean =>
  !letter.decryptResult && !letter.signerCertificate && !confirmations;

/** For a simple letter, in the transaction that stores it: afterwards nothing is left to do but what rules say. */
export function completeSimple(
  account: MailAccountProfile,
  letter: StoredLetter,
  attachments: readonly FiledAttachment[],
): void {
  dataBase.addFiledAttachments(letter.previewId, attachments);
  takeEarlierReports(letter);
  markAsComplete(account, [letter]);
}

/**
 * Whoever is killed before this has all that belongs to a letter done again, and after it only what rules say: so all of it is
 * done, and nobody gets two answers.
 */
export function markAsComplete(account: MailAccountProfile, letters: readonly StoredLetter[]): void {
  for (const { previewId, letter } of letters)
    dataBase.updateMsgAttachCount(previewId, letter.attachments.length);
  if (rulesOf(account).length === 0) return;
  const forRules = letters.filter(({ rulesMay }) => rulesMay !== 'nothing');
  dataBase.addLettersForRules(
    account.id,
    forRules.map(({ previewId, rulesMay, confirmations }) => ({
      previewId,
      mayWrite: rulesMay === 'write' && !confirmations,
    })),
  );
}

/** Reports may come before the letter that they are about. */
export function takeEarlierReports({ previewId, confirmations }: StoredLetter): void {
  const place = confirmations ? undefined : dataBase.getMessagePreviewInfoById(previewId);
  const messageId = place?.messageId;
  const reports = messageId ? dataBase.getRportsInfos(messageId) : [];
  if (!messageId || reports.length === 0) return;
  dataBase.applyReportInfosForNewMessage(messageId, place.folderId);
  for (const report of reports) takeOwnNotice(place.accountId ?? 0, report);
}
