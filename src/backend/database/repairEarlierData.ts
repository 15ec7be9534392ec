import { FolderFlag } from '../../constants';
import { USUAL_SYNC_PERIOD } from '../../shared/mail/mailAccounts';
import { listSpecialFolders } from './accounts/listSpecialFolders';
import { repairGroupMembership } from './addressBooks/repairGroupMembership';
import { restoreContactDetails } from './contacts/ldapContacts';
import { joinRepeatedFolders } from './folders/joinRepeatedFolders';
import { repairDecryptedTexts } from './messages/repairDecryptedTexts';
import type { Store } from './Store';
import { COUNT_THREADS } from './threads/threadParams';

/** SQL condition: `column` is null. Searches an index: in the table, SQLite would read through the long texts of all letters. */
const isNull = (column: string): string =>
  `id IN (SELECT id FROM Preview INDEXED BY preview_by_account_and_date WHERE ${column} IS NULL)`;

/** SQL condition: the letter has no content. Earlier versions stored such letters if the connection broke during the download. */
const IS_EMPTY = `("from" IS NULL OR "from" = '') AND coalesce("to", '') = '' AND coalesce(subject, '') = ''
  AND coalesce(cc, '') = '' AND coalesce(bcc, '') = ''
  AND trim(coalesce(plainText, '') || replace(coalesce(htmlBody, ''), '<p></p>', ''), char(9, 10, 13, 32)) = ''
  AND NOT EXISTS (SELECT 1 FROM Attachment WHERE previewId = Preview.id)`;

const IS_WITHOUT_FOLDER = `id IN (
  SELECT id FROM Preview INDEXED BY preview_by_thread_counts WHERE folderId <> 0 AND folderId NOT IN (SELECT id FROM Folder))`;

/** SQL condition: the letter is in a server folder, but its UID is unknown. */
const IS_WITHOUT_UID = `localMessage = 0 AND id IN (
  SELECT id FROM Preview INDEXED BY preview_by_folder_and_uid
  WHERE folderId IN (SELECT id FROM Folder WHERE local = 0) AND (UID IS NULL OR UID = 0))`;

/**
 * SQL condition: `other` may be a copy of the letter `Preview` (same folder and subject), and it has a UID or is stored only on
 * this device.
 */
const IS_COPY_WITH_UID = `other.folderId = Preview.folderId AND (other.UID > 0 OR other.localMessage = 1)
  AND other.isEncrypted IS Preview.isEncrypted AND other.subject IS Preview.subject`;

/** SQL condition: both letters have the same attachments. Scanners send different files with the same text. */
const haveSameFiles = (...columns: readonly string[]): string => {
  const filesOf = (letter: string) =>
    `(SELECT json_group_array(file) FROM (
       SELECT json_array(${columns.join()}) AS file FROM Attachment WHERE previewId = ${letter}.id ORDER BY file))`;
  return `${filesOf('other')} = ${filesOf('Preview')}`;
};

/**
 * SQL condition: `other` has the same Message-ID, date and content. Only the names of attachments are compared, because sizes may
 * differ if the letter was written here. Attachments of encrypted letters are not compared, because they are unknown until the
 * letter is opened.
 */
const IS_SAME_LETTER = `other.messageId = Preview.messageId AND Preview.messageId > ''
  AND substr(other.date, 1, 19) = substr(Preview.date, 1, 19) AND ${IS_COPY_WITH_UID}
  AND what_is_written(other."from", other.subject, other.plainText)
    = what_is_written(Preview."from", Preview.subject, Preview.plainText)
  AND (Preview.isEncrypted = 1 OR ${haveSameFiles('filename')})`;

/**
 * Columns with bcc recipients, and with delivery and read receipts. If a sent letter was fetched again and stored twice, only its
 * first row has them. They are copied to the second row before the first is deleted.
 */
const ONLY_IN_FIRST_ROW = [
  'bcc',
  'enableDeliveryReport',
  'recipientsOfDeliveryReport',
  'enableReadReport',
  'recipientsOfReadReport',
];

/**
 * Splits the vCard value "ООО «Ромашка»;Отдел продаж" into organisation and department. Earlier versions stored all of it as the
 * organisation, and "ООО «Ромашка»;" if there was no department.
 */
const divideOrganizations = (table: string): string =>
  `UPDATE ${table} SET organization = substr(organization, 1, instr(organization, ';') - 1),
     organizationUnit = replace(trim(substr(organization, instr(organization, ';')), ';'), ';', ' / ')
   WHERE organization LIKE '%;%' AND organization NOT LIKE '%; %' AND coalesce(organizationUnit, '') = ''`;

/** Repairs of data that earlier versions stored wrongly. The order matters, because later repairs depend on earlier ones. */
const REPAIRS: readonly (string | ((store: Store) => void))[] = [
  repairDecryptedTexts,
  restoreContactDetails,
  // Clears old UIDs of letters that are stored only on this device. Such a UID now means that the server still has a copy.
  'UPDATE Preview SET UID = 0 WHERE localMessage = 1 AND UID <> 0',
  // If `containAttachments` were null, the next sync would open all encrypted letters before it fetches new ones. Their
  // attachments are counted when the user opens them.
  `UPDATE Preview SET containAttachments = 0 WHERE isEncrypted = 1 AND ${isNull('containAttachments')}`,
  // Queries do not find rows with null in these columns.
  `UPDATE Preview SET localMessage = 0 WHERE ${isNull('localMessage')}`,
  `UPDATE Preview SET isReport = 0 WHERE ${isNull('isReport')}`,
  'UPDATE MailAccount SET inactive = 0 WHERE inactive IS NULL',
  'UPDATE Folder SET local = 0 WHERE local IS NULL',
  // Without a period, the sync would fetch letters of any age, while the account form shows this default.
  `UPDATE MailAccount SET syncPeriod = ${USUAL_SYNC_PERIOD} WHERE syncPeriod IS NULL`,

  // Delete empty letters, or else the real ones would never be fetched from the server.
  `DELETE FROM Preview WHERE ${IS_EMPTY} AND localMessage <> 1`,
  `UPDATE Preview SET popUID = NULL WHERE ${IS_EMPTY}`,

  // If a server did not report the UID of a sent or moved letter, the letter was fetched again and stored twice. Copy the data
  // that only the first row has to the second row, then delete the first.
  ...ONLY_IN_FIRST_ROW.map(
    (column) =>
      `UPDATE Preview AS other INDEXED BY preview_by_messageid SET ${column} = Preview.${column}
       FROM (SELECT * FROM Preview WHERE ${IS_WITHOUT_UID}) AS Preview
       WHERE (other.${column} IS NULL OR other.${column} < Preview.${column}) AND ${IS_SAME_LETTER}`,
  ),
  `DELETE FROM Preview WHERE ${IS_WITHOUT_UID}
     AND EXISTS (SELECT 1 FROM Preview AS other INDEXED BY preview_by_messageid WHERE ${IS_SAME_LETTER})`,
  // Letters without a Message-ID got a new generated one each time they were fetched, so compare their content. Encrypted letters
  // cannot be compared.
  `DELETE FROM Preview WHERE ${IS_WITHOUT_UID} AND instr(messageId, '@') = 0 AND isEncrypted IS NOT 1
     AND EXISTS (SELECT 1 FROM Preview AS other INDEXED BY preview_by_folder_and_date
       WHERE other.date = Preview.date AND instr(other.messageId, '@') = 0 AND ${IS_COPY_WITH_UID}
         AND other."from" IS Preview."from" AND other."to" IS Preview."to"
         AND other.plainText IS Preview.plainText AND other.htmlBody IS Preview.htmlBody
         AND ${haveSameFiles('filename', 'size')})`,
  // The next full sync searches the server for the letters whose UID is still unknown. Those that it does not find become letters
  // that are stored only on this device, so that the user can move and delete them.
  `INSERT OR IGNORE INTO UnsettledPreview (previewId) SELECT id FROM Preview WHERE ${IS_WITHOUT_UID}`,

  // Letters that were sent encrypted but stored decrypted were not marked as encrypted, so they would be forwarded unencrypted.
  // The sender is checked too, because rules may have moved them out of the Sent folder.
  `UPDATE Preview SET isEncrypted = 1, decryptStatus = 1
   WHERE isEncrypted = 0 AND id IN (
     SELECT id FROM Preview INDEXED BY preview_by_from_and_folder
     WHERE folderId IN (SELECT id FROM Folder WHERE flags & ${FolderFlag.FolderFlagSentMail})
       OR EXISTS (SELECT 1 FROM MailAccount WHERE email > '' AND instr(Preview."from", email) > 0))
     AND EXISTS (SELECT 1 FROM Message WHERE previewId = Preview.id AND is_sealed_source(contentPath, content))`,
  // The signer was stored for all letters with the same Message-ID, which a forger can choose. Without a stored signer,
  // signatures are checked again when the letter is opened.
  `UPDATE Preview SET signerCert = NULL
   WHERE id IN (SELECT id FROM Preview INDEXED BY preview_by_account_and_date WHERE isSigned = 1)
     AND (messageId, folderId) IN (
       SELECT messageId, folderId FROM Preview INDEXED BY preview_by_thread_counts GROUP BY messageId, folderId HAVING count(*) > 1)`,

  // Letters that a rule moved to a local folder of another account kept their old account, and would be deleted with it.
  `UPDATE Preview SET accountId = (SELECT accountId FROM Folder WHERE id = folderId)
   WHERE localMessage = 1 AND id IN (
     SELECT letter.id FROM Folder CROSS JOIN Preview AS letter INDEXED BY preview_by_folder_and_date ON letter.folderId = Folder.id
     WHERE letter.accountId IS NOT Folder.accountId)`,
  // Show letters of deleted folders in the list of saved letters, which includes the folder id 0.
  `UPDATE Preview SET folderId = 0
   WHERE localMessage = 1 AND accountId IN (SELECT id FROM MailAccount) AND ${IS_WITHOUT_FOLDER}`,
  // Letters of deleted accounts were kept, and their conversation ids were reused. Take them out of conversations of other
  // accounts.
  `UPDATE Preview SET threadId = 0 WHERE threadId > 0 AND ${IS_WITHOUT_FOLDER}`,
  joinRepeatedFolders,

  // If two processes assigned letters to conversations at the same time, a conversation that still had letters could be deleted.
  // With null, `buildThreads` assigns these letters again.
  `UPDATE Preview SET threadId = NULL WHERE id IN (
     SELECT id FROM Preview INDEXED BY preview_by_thread_counts
     WHERE threadId > 0 AND threadId NOT IN (SELECT id FROM Thread))`,
  'DELETE FROM Thread WHERE NOT EXISTS (SELECT 1 FROM Preview WHERE threadId = Thread.id)',
  // Count the letters of conversations again. In earlier versions, each copy of a read letter reduced the number of unread ones,
  // and `endId` could refer to a deleted letter.
  COUNT_THREADS,
  // Conversations were still listed in folders without any of their letters, or listed twice.
  'DELETE FROM ThreadByFolder',
  `INSERT INTO ThreadByFolder (threadId, folderId)
   SELECT DISTINCT threadId, folderId FROM Preview INDEXED BY preview_by_thread_counts WHERE threadId > 0`,

  ...['local_contacts', 'CardDavContact'].map(divideOrganizations),
  listSpecialFolders,
  repairGroupMembership,
  // `lastUpdate` came from the local clock or from another directory, so that some contacts were never fetched. This early date
  // makes the next sync fetch all of them. An empty value would also delete contacts that have left the directory.
  `UPDATE tblLdapFolders SET lastUpdate = '19700101000000.0Z' WHERE lastUpdate > ''`,
];

/** Repairs data that earlier versions stored wrongly. Call this once for each file, in a transaction. */
export function repairEarlierData(store: Store): void {
  for (const mend of REPAIRS)
    if (typeof mend === 'string') store.run(mend);
    else mend(store);
}
