import type { ParsedMessage } from '../../../../../platform/mail/parseMessage';
import type { MailAccountProfile } from '../../../../types/mailAccount';
import type { FiledAttachment } from '../../../database/attachments/saveAttachment';
import { dataBase } from '../../../singletons';
import type { Signers } from '../../letters/signer';
import { rulesOf } from '../../rules/rulesOf';
import { applyOwnReadReceipt, type Confirmation } from './reports';
import type { RulesMay } from './allowedRuleActions';

/** A letter whose row and source are stored. */
export interface StoredLetter {
  readonly previewId: number;
  readonly letter: Pick<ParsedMessage, 'attachments' | 'htmlInlineAttachments' | 'decryptResult'> & Signers;
  /** Set if the letter is a delivery report or a read receipt. */
  readonly confirmations?: readonly Confirmation[];
  readonly rulesMay: RulesMay;
}

/**
 * Whether a letter can be stored completely in one transaction. Signed and decrypted letters, delivery reports and read receipts
 * need more steps.
 */
export const isSimple = ({ letter, confirmations }: Omit<StoredLetter, 'previewId'>): boolean =>
  !letter.decryptResult && !letter.signerCertificate && !confirmations;

/** Stores everything else of a simple letter, in the same transaction as its row. After that, only the rules have to run. */
export function completeSimple(
  account: MailAccountProfile,
  letter: StoredLetter,
  attachments: readonly FiledAttachment[],
): void {
  dataBase.addFiledAttachments(letter.previewId, attachments);
  applyEarlierReports(letter);
  markAsComplete(account, [letter]);
}

/**
 * Marks letters as complete and queues them for the rules. Call this in a transaction, so that a crash cannot separate the two
 * steps. Otherwise the rules could answer a letter twice, or never run for it.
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

/** Applies delivery reports and read receipts that arrived before the letter that they are about. */
export function applyEarlierReports({ previewId, confirmations }: StoredLetter): void {
  const place = confirmations ? undefined : dataBase.getMessagePreviewInfoById(previewId);
  const messageId = place?.messageId;
  const reports = messageId ? dataBase.getRportsInfos(messageId) : [];
  if (!messageId || reports.length === 0) return;
  dataBase.applyReportInfosForNewMessage(messageId, place.folderId);
  for (const report of reports) applyOwnReadReceipt(place.accountId ?? 0, report);
}
